import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import ts from 'typescript'
import { expect, it } from 'vitest'

/** Nothing here sends or takes these. Other tools may: see "fixed" in ARCHITECTURE.md. */
const keptForOthers = [
  'CloseNetworkTip',
  'OpenLivePreview',
  'QuitLive',
  'ROUTER_CHANGE',
  'SHOW_MAIN_WIN',
  'ShapeMove',
  'TTSAudioPlayStop',
  'UPDATE_TOUCHS_RECT',
  'assistant-message',
  'open-logs',
  'rollcallend',
  'rollcallstart',
  'rollcallstop',
  'router',
  'toggle-laser-shortcut',
  'toggle-screenshot-shortcut',
]

// Messages are types only, so the declarations and their uses are compared in the sources.
function sourcesIn(folder: string) {
  const root = join(import.meta.dirname, '../..', folder)
  return readdirSync(root, { recursive: true, encoding: 'utf8' })
    .filter(file => /\.(ts|vue)$/.test(file) && !file.endsWith('.test.ts'))
    .map(file => ({ name: basename(file, '.ts'), text: readFileSync(join(root, file), 'utf8') }))
}

const areas = sourcesIn('shared/channels').filter(({ name }) => name !== 'index')
const main = sourcesIn('main')
  .map(({ text }) => text)
  .join('\n')

const pages = [...sourcesIn('renderer'), ...sourcesIn('preload'), ...sourcesIn('store')]
  .filter(({ name }) => name !== 'bus-messages')
  .map(({ text }) => text)
  .join('\n')

const nameOf = (member: ts.TypeElement) => (member.name as ts.Identifier | ts.StringLiteral).text

function declared(kind: 'sends' | 'calls' | 'notices'): string[] {
  return areas
    .flatMap(({ name, text }) => [...ts.createSourceFile(name, text, ts.ScriptTarget.Latest).statements])
    .filter(ts.isInterfaceDeclaration)
    .filter(({ name }) => name.text === 'Channels')
    .flatMap(({ members }) => members.filter(ts.isPropertySignature))
    .filter(table => nameOf(table) === kind)
    .flatMap(table => (table.type as ts.TypeLiteralNode).members.map(nameOf))
}

function busCommands(): string[] {
  const file = join(import.meta.dirname, '../../renderer/common/bus-messages.ts')
  const { statements } = ts.createSourceFile(file, readFileSync(file, 'utf8'), ts.ScriptTarget.Latest)
  return statements
    .filter(ts.isInterfaceDeclaration)
    .filter(({ name }) => name.text === 'BusMessages')
    .flatMap(({ members }) => members.filter(ts.isPropertySignature))
    .flatMap(({ type }) => (type && ts.isTypeReferenceNode(type) ? (type.typeArguments ?? []) : []))
    .filter(ts.isTypeLiteralNode)
    .flatMap(({ members }) => members.map(nameOf))
}

it.each([
  ['sends', 'listen'],
  ['calls', 'answer'],
] as const)('each of the %s has its `%s` in the main process', (kind, register) => {
  const handled = [...main.matchAll(new RegExp(`\\b${register}\\(\\s*'([^']+)'`, 'g'))].map(match => match[1])
  expect(declared(kind)).not.toEqual([])
  expect(declared(kind).filter(channel => !handled.includes(channel))).toEqual([])
})

it.each(['sends', 'calls', 'notices'] as const)('no two areas declare the same name among the %s', kind => {
  expect(declared(kind).filter((channel, n, all) => all.indexOf(channel) !== n)).toEqual([])
})

it('every group of handlers is registered', () => {
  const groups = [...main.matchAll(/export function (answer[A-Z]\w*)\(/g)].map(match => match[1])
  expect(groups.filter(name => !new RegExp(`(?<!function )\\b${name}\\(`).test(main))).toEqual([])
})

it('each channel has a page that uses it, and each bus command a sender and a listener', () => {
  const unused = (['sends', 'calls', 'notices'] as const)
    .flatMap(declared)
    .filter(channel => !pages.includes(`'${channel}'`) || !main.includes(`'${channel}'`))
  const heard = (command: string) =>
    new RegExp(`[!=]== '${command}'|case '${command}'|(?:^ *|[{,] )'?${command}'?(?::|\\(|,)`, 'm')
  const sent = (command: string) => new RegExp(`(?<![!=]== |case )'${command}'(?![:(])`)
  const silent = busCommands().filter(command => !heard(command).test(pages) || !sent(command).test(pages))
  expect([...unused, ...silent].toSorted()).toEqual(keptForOthers.toSorted())
})
