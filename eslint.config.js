/*
 * Builds the lint configuration as one ordered list: the shared presets, the program's own
 * settings, blocks for groups of folders, and three type-aware blocks that each read one tsconfig.
 * When two entries set the same rule for a file, the later one wins, so the order of the list
 * matters. The renderer's ban on changing state in place is generated as syntax selectors from the
 * list of mutating array methods.
 */
import js from '@eslint/js'
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'
import { bordersRule } from './scripts/lint/borders.js'
import { nestedDeepRule } from './scripts/lint/nested-deep.js'

/** Rules that need types read them from the project that the file belongs to. */
const typed = (project, files) => ({
  files,
  languageOptions: { parserOptions: { project, tsconfigRootDir: import.meta.dirname } },
  rules: {
    '@typescript-eslint/no-floating-promises': 'error',
    '@typescript-eslint/no-misused-promises': ['error', { checksVoidReturn: false }],
  },
})

/** `state.a.push(…)`, `state.a.b[0] = …`: the writes to a page's state that its read-only type lets through. */
const writers = 'push|pop|shift|unshift|splice|sort|reverse|fill'
/**
 * Depth counts the member accesses from the callee or the assigned target down to `state`.
 * `state.a.push(x)` matches at depth 2, and `state.a.b[0] = x` at depth 3. Direct writes such as
 * `state.a = x`, and paths deeper than four, match no selector.
 */
const stateWrites = [2, 3, 4]
  .map(depth => `${'object.'.repeat(depth)}name='state'`)
  .flatMap(inState => [
    `CallExpression[callee.${inState}][callee.property.name=/^(${writers})$/]`,
    `AssignmentExpression[left.${inState}]`,
  ])
  .map(selector => ({ selector, message: 'Change the store with dispatch, or work on a copy (toSorted).' }))

/**
 * An entry with nothing but `ignores` applies to the whole run. Prettier comes last because it
 * switches off formatting rules that the entries before it may have switched on.
 */
export default ts.config(
  { ignores: ['out', '.cache', 'static', 'node_modules'] },
  js.configs.recommended,
  ts.configs.recommended,
  vue.configs['flat/recommended'],
  {
    languageOptions: { parserOptions: { parser: ts.parser, extraFileExtensions: ['.vue'] } },
    rules: {
      'no-undef': 'off', // TypeScript knows better
      'no-console': 'off',
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      'vue/no-undef-components': ['error', { ignorePatterns: ['router-view', 'router-link'] }],
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', ignoreRestSiblings: true }],
      eqeqeq: ['error', 'always', { null: 'ignore' }],
    },
  },
  {
    files: ['{src,service,stand-ins}/**/*.{js,ts,vue}'],
    plugins: { lumora: { rules: { borders: bordersRule, 'nested-deep': nestedDeepRule } } },
    rules: { 'lumora/borders': 'error', 'lumora/nested-deep': 'error' },
  },
  {
    files: ['src/renderer/**/*.{ts,vue}'],
    rules: { 'no-restricted-syntax': ['error', ...stateWrites] },
  },
  typed('tsconfig.node.json', ['{src,service,stand-ins}/**/*.ts']),
  typed('tsconfig.web.json', ['{src/renderer,src/preload,service/pages,stand-ins/*/pages}/**/*.{ts,vue}']),
  typed('tsconfig.tools.json', ['{scripts,test}/**/*.ts']),
  prettier,
)
