/** The pieces of rich text that the library's editor produces. */
import { deployment } from '@/shared/deployment'

/** The library's pictures, by their keys in the storage. */
export const pictures: Record<string, string> = {}

function picture(name: string, width: number, height: number, content: string): string {
  const key = `exercises/${name}.svg`
  pictures[key] =
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" ` +
    `font-family="serif" font-size="18" fill="none" stroke="#12355b" stroke-width="2">${content}</svg>`
  return deployment.objectStorage.public + key
}

const letters = (x: number, y: number, text: string) =>
  `<text x="${x}" y="${y}" fill="#12355b" stroke="none" font-style="italic">${text}</text>`

export const drawing = (
  name: string,
  width: number,
  height: number,
  path: string,
  labels: [number, number, string][],
) =>
  `<img src="${picture(name, width, height, `<path d="${path}"/>` + labels.map(label => letters(...label)).join(''))}" ` +
  `width="${width}" height="${height}">`

let formulas = 0

/** A formula is a picture that carries its TeX. `plain` is what the picture shows. */
export function formula(tex: string, plain: string, display: 'inline' | 'block' = 'inline'): string {
  const width = 12 * plain.length + 12
  const src = picture(`formula-${++formulas}`, width, 30, letters(6, 21, plain))
  return `<img class="kfformula" src="${src}" data-latex="${tex}" data-display="${display}" width="${width}" height="30">`
}

export function table(...rows: string[]): string {
  const cells = (row: string) => row.split('|').map(cell => `<td>${cell.trim()}</td>`)
  const lines = rows.map(row => `<tr>${cells(row).join('')}</tr>`)
  return `<table><tbody>${lines.join('')}</tbody></table>`
}

/** The editor wraps what it writes, and leaves zero-width spaces behind. */
export function rich(...paragraphs: string[]): string {
  const written = paragraphs.map(text => (text.startsWith('<table') ? text : `<p>${text}&#8203;</p>`))
  return `<div class="custom_ueditor_cn_body">${written.join('')}</div>`
}
