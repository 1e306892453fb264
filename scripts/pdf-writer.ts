/** Writes small PDFs without a library, for the sample and for tests. No font is embedded. */

export interface Scan {
  jpeg: Buffer
  width: number
  height: number
}

export interface PdfPage {
  /** Drawing operators, such as `text` and `box` return. */
  content: string
  /** In points; 960 by 540 by default. */
  size?: [width: number, height: number]
  rotate?: 90 | 180 | 270
  /** A picture that fills the page, below the content. */
  scan?: Scan
  /** The page tree names an object that is missing, and counts it as so many pages. */
  broken?: number
}

/** "#rrggbb" as the three operands of a colour. */
export const rgb = (color: string): string =>
  [1, 3, 5].map(at => (parseInt(color.slice(at, at + 2), 16) / 255).toFixed(3)).join(' ')

/** Coordinates start at the bottom left. */
export const box = (x: number, y: number, width: number, height: number, color: string): string =>
  `${rgb(color)} rg ${x} ${y} ${width} ${height} re f\n`

export function text(x: number, y: number, size: number, color: string, words: string): string {
  const runs = words.match(/[ -~]+|[^ -~]+/g) ?? []
  const shown = runs.map(run =>
    /[ -~]/.test(run)
      ? `/Latin ${size} Tf <${Buffer.from(run).toString('hex')}> Tj`
      : `/Chinese ${size} Tf <${Buffer.from(run, 'utf16le').swap16().toString('hex')}> Tj`,
  )
  return `BT ${rgb(color)} rg ${x} ${y} Td ${shown.join(' ')} ET\n`
}

const fonts = `/Latin << /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>
/Chinese << /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H /DescendantFonts [<<
  /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light
  /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 4 >>
  /FontDescriptor << /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /FontBBox [-25 -254 1000 880]
    /ItalicAngle 0 /Ascent 880 /Descent -120 /CapHeight 880 /StemV 93 >> >>] >>`

/** A `locked` file asks for a password, and accepts none. */
export function writePdf(pages: PdfPage[], { locked = false } = {}): Buffer {
  const firstPage = 4
  const kids = pages.map((_page, index) => `${firstPage + 3 * index} 0 R`).join(' ')
  const total = pages.reduce((sum, { broken = 1 }) => sum + broken, 0)
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${kids}] /Count ${total} >>`,
    `<< ${fonts} >>`,
    ...pages.flatMap(({ content, size = [960, 540], rotate = 0, scan, broken }, index) => {
      const page = firstPage + 3 * index
      const drawn = scan ? `q ${size[0]} 0 0 ${size[1]} 0 0 cm /Scan Do Q ${content}` : content
      return [
        broken
          ? `<< /Type /Pages /Parent 2 0 R /Count ${broken} /Kids [99999 0 R] >>`
          : `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${size.join(' ')}] /Rotate ${rotate}
          /Resources << /Font 3 0 R /XObject << /Scan ${page + 2} 0 R >> >> /Contents ${page + 1} 0 R >>`,
        `<< /Length ${drawn.length} >>\nstream\n${drawn}\nendstream`,
        scan
          ? `<< /Type /XObject /Subtype /Image /Width ${scan.width} /Height ${scan.height} /ColorSpace /DeviceRGB
          /BitsPerComponent 8 /Filter /DCTDecode /Length ${scan.jpeg.length} >>
          stream\n${scan.jpeg.toString('latin1')}\nendstream`
          : 'null',
      ]
    }),
  ]

  let file = '%PDF-1.4\n'
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`
  objects.forEach((object, index) => {
    table += `${String(file.length).padStart(10, '0')} 00000 n \n`
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
  })
  const key = `<${'5a'.repeat(32)}>`
  const lock = locked
    ? `/Encrypt << /Filter /Standard /V 1 /R 2 /P -4 /O ${key} /U ${key} >> /ID [${key} ${key}]`
    : ''
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R ${lock} >>\nstartxref\n${file.length}\n%%EOF\n`
  return Buffer.from(file + table + trailer, 'latin1')
}
