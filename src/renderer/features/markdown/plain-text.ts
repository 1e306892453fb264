import type { Token } from 'markdown-it'
import type { Formula } from './formula-at'
import { parseMessage } from './markdown'

/** Stands before a sign in which the parser has found no meaning yet. */
export const openMark = '\uE001'
// A single star after a word multiplies.
const openSigns =
  /!?\[|\*{2,}(?=[^\s*])|(?<![\p{L}\p{N})\]*])\*(?=[^\s*])|(?<=\p{sc=Han})\*(?=[a-z])|[`~$<&\\]/gu

/**
 * What a message says, without its markup and its blocks of code. `isGrowing`: more text will follow, so it ends before an
 * unfinished formula, and its last paragraph has an `openMark` wherever something may have begun.
 */
export function plainText(
  message: string,
  sayFormula: (tex: string, markup: string) => string,
  isGrowing = false,
): string {
  const textOf = ({ type, content, children, markup, info, meta }: Token): string => {
    if (type === 'inline') return children!.map(textOf).join('')
    if (type === 'formula')
      return (meta!['formula'] as Formula).isUnfinished ? '' : sayFormula(content, markup) + info
    if (type === 'text')
      return content
        .replace(/^\|[\s:|]*-[\s:|-]*$/, '')
        .replace(/\s*\|\s*/g, '，')
        .replace(/_{2,}/g, ' ')
    if (type === 'code_inline') return content
    if (type === 'html_block') return content.replace(/<[^>]*>/g, '')
    if (type === 'list_item_open') return info && `${info}${markup} `
    if (type === 'tr_open' || /^t[hd]_close$/.test(type)) return '，'
    return /^(?:paragraph|heading|tr)_close$|break$/.test(type) ? '\n' : ''
  }
  const tokens = parseMessage(message, isGrowing)
  const last = isGrowing ? tokens.findLast(({ type }) => type === 'inline') : undefined
  for (const child of last?.children ?? [])
    if (child.type === 'text') child.content = child.content.replace(openSigns, `${openMark}$&`)
  return tokens.map(textOf).join('')
}

/** Strips markdown syntax for text-to-speech. */
export const stripMarkdown = (text: string | undefined): string =>
  plainText(text ?? '', (_tex, markup) => markup).trim()
