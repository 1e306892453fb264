/*
 * Turns figures into the rows of a Markdown table and merges them into the existing document, so
 * that one area can be measured again without losing the others.
 */
import { cpus } from 'node:os'
import type { Figure } from './measure'

const beginning = `# Speed

Written by \`npm run bench\`; \`npm run bench -- AREA\` updates the rows of one area. Times are medians. Ratios hold on a busy machine too.

| Area | What | Measured | Wanted | When and where |
| --- | --- | --- | --- | --- |
`

const processors = cpus()
const machine = `${processors[0]?.model.trim()}, ${processors.length} cores`

export const rowsOf = (area: string, figures: Figure[]): string[] =>
  figures.map(({ what, measured, wanted = '' }) =>
    [`| ${area}`, what, measured, wanted, `${new Date().toISOString().slice(0, 10)}, ${machine} |`].join(
      ' | ',
    ),
  )

/** Puts the rows of an area into the document, in place of its earlier ones. */
export function withRows(document: string, area: string, rows: string[]): string {
  // The beginning ends with a line break, so its split has one empty part too many: seven parts
  // for six lines. That many lines are cut from the old document, whatever they say.
  const others = document
    .split(/\r?\n/)
    .slice(beginning.split('\n').length - 1)
    .filter(row => row && !row.startsWith(`| ${area} |`))
  const areaOf = (row: string) => row.split(' | ', 1)[0]!
  // The sort is stable, so the rows of one area keep their order.
  const sorted = [...others, ...rows].sort((a, b) => areaOf(a).localeCompare(areaOf(b)))
  return `${beginning}${sorted.join('\n')}\n`
}
