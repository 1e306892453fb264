/*
 * Runs the icon build, then reads the sources as plain text and checks the icon names it finds
 * against the keys of both glyph maps. A name put together at run time goes unseen.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { glyphs, symbols } from '../src/renderer/ui/icons/glyphs'
import { makeIcons } from './icons'

it('can draw every icon', makeIcons)

it('knows every glyph that a page names', () => {
  // A misspelt class or symbol shows nothing, and nobody is told.
  const known = { ...glyphs, ...symbols }
  const misspelt = sources('src').flatMap(file => {
    const text = readFileSync(file, 'utf8')
    const classes = [...text.matchAll(/\bclass="([^"]*\biconfont\b[^"]*)"/g)].flatMap(([, list]) =>
      list!.split(/\s+/),
    )
    // `iconfont` is the base class and no glyph, so `class="iconfont icon-x"` yields just
    // `icon-x`.
    const named = [
      ...classes.filter(name => /^icon(?!font$)/.test(name)),
      ...[...text.matchAll(/#(icon[\w-]+)/g)].map(([, id]) => id!),
    ]
    return named.filter(name => !(name in known)).map(name => `${file}: ${name}`)
  })
  expect(misspelt).toEqual([])
})

function sources(folder: string): string[] {
  // The folder is relative to the working directory.
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter(file => /\.(vue|ts)$/.test(file) && !file.endsWith('.test.ts'))
    .map(file => join(folder, file))
}
