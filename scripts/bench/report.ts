import type { Figure } from './measure'

const introduction = `# Speed

Written by \`npm run bench\`; \`npm run bench -- AREA\` updates one section. Times are medians. Ratios hold on a busy machine too.`

export function section(area: string, conditions: string, figures: Figure[]): string {
  const rows = figures.map(({ what, measured, wanted = '' }) => `| ${what} | ${measured} | ${wanted} |`)
  return [
    `## ${area}`,
    '',
    conditions,
    '',
    '| What | Measured | Wanted |',
    '| --- | --- | --- |',
    ...rows,
  ].join('\n')
}

/** Adds the section to the document, or replaces the one with the same heading. */
export function withSection(document: string, updated: string): string {
  const heading = (text: string) => text.split(/\r?\n/, 1)[0]
  const others = document
    .split(/^(?=## )/m)
    .filter(text => text.startsWith('## ') && heading(text) !== heading(updated))
  return `${[introduction, ...[...others, updated].sort()].map(text => text.trim()).join('\n\n')}\n`
}
