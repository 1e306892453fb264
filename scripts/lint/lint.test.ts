/*
 * Runs the project's ESLint configuration on short pieces of code and compares the rules that they
 * break. Each piece is given as text with a made-up or real path, because the path decides which
 * folder's borders and which configuration apply. Two tables cover imports that the borders refuse
 * and allow; the tests after them cover writes to the store's lists, scoped styles and rules that
 * need types.
 */
import { ESLint } from 'eslint'
import ts from 'typescript-eslint'
import { expect, it } from 'vitest'

// Files that do not exist have no types, so only the last test has the rules that need them.
const untyped = new ESLint({
  overrideConfig: ts.configs.disableTypeChecked as ESLint.Options['overrideConfig'],
})

/**
 * Gives one entry for each message, so a rule that reports twice appears twice. Syntax errors have
 * no rule, and their message appears instead, which makes a mistyped sample fail with a readable
 * reason.
 */
async function brokenRules(eslint: ESLint, filePath: string, code: string) {
  const [result] = await eslint.lintText(code, { filePath })
  return result!.messages.map(({ ruleId, message }) => ruleId ?? message)
}

const teacher = 'src/renderer/teacher'
const features = 'src/renderer/features'

it.each([
  [`${teacher}/login/a.ts`, `import '../settings/b'`],
  [`${teacher}/login/a.ts`, `import '@/renderer/teacher/common/../settings/b'`],
  [`${teacher}/login/a.ts`, `export * from '../settings/b'`],
  [`${teacher}/login/a.ts`, `export { b } from '../routes'`],
  [`${teacher}/login/a.ts`, `export type B = import('../settings/b').B`],
  [`${teacher}/login/a.ts`, 'void import(`../${name}/b.ts`)'],
  [`${teacher}/login/a.ts`, `import.meta.glob(['../*/b.vue'])`],
  [`${teacher}/login/a.vue`, `<script setup lang="ts">\nimport '../settings/b.svg?url'\n</script>`],
  [`${teacher}/common/a.ts`, `import '../login/b'`],
  [`${teacher}/routes.ts`, `import '../assistant/b'`],
  ['src/renderer/assistant/a.ts', `import '../teacher/common/b'`],
  ['src/renderer/assistant/a.ts', `void import('@/renderer/director/b')`],
  ['src/renderer/assistant/a.ts', `import '@/store/master'`],
  ['src/renderer/assistant/a.ts', `import '../../store/persistence/secrets.ts'`],
  ['src/renderer/common/a.ts', `import '../ui'`],
  ['src/renderer/ui/a.ts', `import '../features/lesson'`],
  [`${features}/lesson/a.ts`, `import '../../teacher/common/b'`],
  [`${features}/lesson/a.ts`, `import '../unlisted/b'`],
  ['src/shared/a.ts', `import '../main/b'`],
  ['src/main/a.ts', `import 'electron'`],
  ['src/main/a.ts', `createRequire(import.meta.url)('electron/main')`],
  ['src/main/a.ts', `import '../../stand-ins/addin/b'`],
  ['src/main/a.ts', `import '../../service/b'`],
  ['src/unknown/a.ts', `import '../main/b'`],
  ['service/a.ts', `import '../src/main/b'`],
  ['stand-ins/addin/a.ts', `import '@/main/b'`],
])(
  'refuses in %s: %s',
  async (file, code) => {
    // The exact list also proves that the import is reported once and that the sample breaks no
    // other rule.
    expect(await brokenRules(untyped, file, code)).toEqual(['lumora/borders'])
  },
  60_000,
)

// Near misses of the table above. `@/store` counts as `src/store/index`, which pages may import,
// and `@/store/master` passes only because the importing file is a test.
it.each([
  [`${teacher}/login/a.ts`, `import '../../common/b'`],
  [`${teacher}/login/a.ts`, `import '../common/b'`],
  [`${teacher}/login/a.ts`, `import '@/renderer/features/lesson'`],
  [`${teacher}/login/a.ts`, `import '@/store'`],
  [`${teacher}/login/a.test.ts`, `import '@/store/master'`],
  [`${teacher}/lesson/session/a.ts`, `import '../waiting-room/b'`],
  [`${teacher}/routes.ts`, `void import('./login/b.vue')`],
  ['src/renderer/assistant/chat/a.ts', `import '../members/b'`],
  [`${features}/lesson/a.ts`, `import '../../ui'`],
  ['src/shell/a.ts', `import 'electron'`],
  ['src/main/a.ts', `import '../store/master'`],
  ['service/areas/a.ts', `import '../../src/shared/b'`],
  ['stand-ins/addin/a.ts', `import '@/shared/b'`],
])(
  'allows in %s: %s',
  async (file, code) => {
    expect(await brokenRules(untyped, file, code)).toEqual([])
  },
  60_000,
)

it.each(['state.members.sort()', 'state.director.slides.push(1)', 'state.members[0] = 1'])(
  'refuses a write to a list of the store: %s',
  async code => {
    expect(await brokenRules(untyped, `${teacher}/login/a.ts`, code)).toEqual(['no-restricted-syntax'])
  },
  60_000,
)

it('refuses a scoped style that does not apply to the content of its element', async () => {
  const component =
    '<template><p v-html="a" /></template>\n<style scoped>\np {\n  :deep(b) {\n  }\n}\n</style>'
  // The indented `:deep(` is what the rule searches for. Other rules may object to this component
  // too, hence `toContain` below.
  const rules = await brokenRules(untyped, `${teacher}/login/a.vue`, component)
  expect(rules).toContain('lumora/nested-deep')
}, 60_000)

it('catches a component that was not imported and a promise that nobody handles', async () => {
  const component = `<script setup lang="ts">
import { nextTick } from 'vue'
nextTick()
</script>
<template><el-select /><router-view /></template>`
  // This instance keeps the rules that need types, so the path must be that of a real file, whose
  // content the sample replaces.
  expect(await brokenRules(new ESLint(), `${teacher}/teacher.vue`, component)).toEqual([
    '@typescript-eslint/no-floating-promises',
    'vue/no-undef-components',
  ])
}, 180_000)
