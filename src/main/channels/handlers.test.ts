import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import ts from 'typescript'
import { expect, it } from 'vitest'

// Channels are types only, so the declarations and their handlers are compared in the sources.
function sourcesIn(folder: string) {
  const root = join(import.meta.dirname, '../..', folder)
  return readdirSync(root, { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('.ts') && !file.endsWith('.test.ts'))
    .map(file => ({ name: basename(file, '.ts'), text: readFileSync(join(root, file), 'utf8') }))
}

const areas = sourcesIn('shared/channels').filter(({ name }) => name !== 'index')
const main = sourcesIn('main')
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
