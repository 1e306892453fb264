// Which folder may import which. An import is judged by the file it leads to, however it is written.
import { dirname, posix, relative, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = resolve(dirname(fileURLToPath(import.meta.url)), '../..')

/** The other features that a feature may import. Keep it free of cycles. */
const featureImports = {
  'actions-bar': ['lesson'],
  chat: ['lesson', 'markdown'],
  companion: ['chat', 'lesson', 'markdown'],
  danmu: ['lesson', 'presenter'],
  exercises: ['markdown'],
  lesson: [],
  live: ['meeting'],
  meeting: ['actions-bar', 'lesson'],
  presenter: ['lesson', 'slides'],
  problems: ['lesson', 'presenter', 'slides'],
  slides: ['lesson'],
}

/** The files that compose the teacher page. Only they may import several of its areas. */
const composingFiles = [
  'src/renderer/teacher/home/home.vue',
  'src/renderer/teacher/lesson/teacher-index.vue',
  'src/renderer/teacher/main.ts',
  'src/renderer/teacher/routes.ts',
  'src/renderer/teacher/teacher.vue',
]

/** The pages' side of the store: not the master copy, not the state file. */
const pageStore = ['src/store/index', 'src/store/page', 'src/store/root', 'src/store/modules']
const common = ['src/shared', ...pageStore, 'src/renderer/common']
const ui = [...common, 'src/renderer/ui']
const page = [...ui, 'src/renderer/features']

/**
 * Each zone with what it may import beside itself; the first match counts. `*` stands for one folder name,
 * and each such folder is a zone of its own.
 */
const zones = {
  'src/shared': () => ['package.json'],
  'src/shell': () => ['src/shared', 'electron'],
  'src/store': () => ['src/shared'],
  'src/main': () => ['src/shared', 'src/shell', 'src/store'],
  'src/preload': () => ['src/shared', 'electron'],
  'src/renderer/common': () => common,
  'src/renderer/ui': () => ui,
  'src/renderer/features/*': name => [
    ...ui,
    ...(featureImports[name] ?? []).map(other => `src/renderer/features/${other}`),
  ],
  'src/renderer/teacher/*': () => [...page, 'src/renderer/teacher/common'],
  'src/renderer/*': () => page,
  service: () => ['src/shared', 'scripts/update-package'],
  'stand-ins/*': () => ['src/shared', 'src/shell'],
}

/** What unit tests may import in addition. */
const testSupport = ['src/store', 'service', 'test/support']

const isInside = (path, folder) => path === folder || path.startsWith(`${folder}/`)

function zoneOf(file) {
  const folders = posix.dirname(file).split('/')
  for (const [pattern, imports] of Object.entries(zones)) {
    const parts = pattern.split('/')
    if (!parts.every((part, index) => (part === '*' ? folders[index] : part === folders[index]))) continue
    const folder = folders.slice(0, parts.length).join('/')
    return { folder, allowed: imports(posix.basename(folder)) }
  }
  return undefined
}

/** Where an import leads, as a path from the project's root. Undefined for packages, except Electron. */
function targetOf(file, specifier) {
  const path = specifier.replace(/\?.*/, '')
  if (isInside(path, 'electron')) return 'electron'
  let target
  if (path.startsWith('@/')) target = posix.join('src', path.slice(2))
  else if (path.startsWith('.')) target = posix.join(posix.dirname(file), path)
  else if (path.startsWith('/')) target = posix.normalize(path)
  else return undefined
  target = target.replace(/\.[jt]s$|\/$/, '')
  return target === 'src/store' ? 'src/store/index' : target
}

/** Why the file may not import this. Undefined if it may. */
function violation(file, specifier) {
  const target = targetOf(file, specifier)
  if (!target) return undefined
  const zone = zoneOf(file)
  if (!zone) return `${posix.dirname(file)} is not a known folder.`
  const allowed = [zone.folder, ...zone.allowed]
  if (composingFiles.includes(file)) allowed.push('src/renderer/teacher')
  if (file.endsWith('.test.ts')) allowed.push(...testSupport)
  if (allowed.some(folder => isInside(target, folder))) return undefined
  return `${zone.folder} may not import ${target}, only ${zone.allowed.join(', ')}.`
}

/** The paths that an expression names. A variable inside a template may be any name. */
function specifiers(node) {
  if (node?.type === 'Literal' && typeof node.value === 'string') return [node.value]
  if (node?.type === 'TemplateLiteral') return [node.quasis.map(part => part.value.cooked).join('*')]
  if (node?.type === 'ArrayExpression') return node.elements.flatMap(specifiers)
  if (node?.type === 'ConditionalExpression') return [node.consequent, node.alternate].flatMap(specifiers)
  if (node?.type === 'BinaryExpression') return specifiers(node.left).map(start => `${start}*`)
  return []
}

/** @type {import('eslint').Rule.RuleModule} */
export const bordersRule = {
  meta: { type: 'problem', schema: [], messages: { crossing: '{{reason}} See scripts/lint/borders.js.' } },
  create(context) {
    const file = relative(root, context.filename).replaceAll('\\', '/')
    function check(node) {
      for (const specifier of specifiers(node)) {
        const reason = violation(file, specifier)
        if (reason) context.report({ node, messageId: 'crossing', data: { reason } })
      }
    }
    const checkSource = node => check(node.source)
    const checkArgument = node => check(node.arguments[0])
    return {
      'ImportDeclaration, ImportExpression, TSImportType': checkSource,
      'ExportAllDeclaration, ExportNamedDeclaration': checkSource,
      'CallExpression[callee.name="require"]': checkArgument,
      'CallExpression[callee.callee.name="createRequire"]': checkArgument,
      'CallExpression[callee.object.type="MetaProperty"][callee.property.name="glob"]': checkArgument,
    }
  },
}
