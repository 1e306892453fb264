/** Dot-matrix paper. A page's address is "BOOK.PAGE": book 1 is ruled A4, book 2 is squared A3. */
import { PaperSize, SpreadPaperSize } from '@/shared/constants'
import { Raw, type Router } from '../../core/router'
import { invalid } from '../presentations/presentations'

/**
 * Reads the book and page from an address: "2.17" is page 17 on A3, while "3.1" and "1.x" are
 * refused.
 */
function pageAt(address: string) {
  // Without a match both parts are undefined. The page stays a string, so page "0" is not mistaken
  // for a missing one.
  const [, book, page] = /^([12])\.(\d+)$/.exec(address) ?? []
  if (!page) throw invalid('点阵地址不存在')
  return { isA3: book === '2', page }
}

/**
 * The content is inserted as markup without escaping. The callers here pass fixed text and pages
 * made of digits.
 */
const svg = (width: number, height: number, content: string) =>
  new Raw(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" font-family="sans-serif">${content}</svg>`,
    'image/svg+xml',
  )

function printedPage(address: string): Raw {
  const { isA3, page } = pageAt(address)
  const { width, height } = isA3 ? SpreadPaperSize : PaperSize
  // The ruling repeats an 80 by 80 tile with a line along its bottom, and on A3 one down its right
  // side as well. The ruled area leaves 80 free at either side, 160 at the top and 140 at the
  // bottom for the page number.
  return svg(
    width,
    height,
    `<pattern id="ruling" width="80" height="80" patternUnits="userSpaceOnUse">
      <path d="M0 79H80${isA3 ? 'M79 0V80' : ''}" stroke="#cfdcec" stroke-width="2"/>
    </pattern>
    <rect width="100%" height="100%" fill="#fff"/>
    <rect x="80" y="160" width="${width - 160}" height="${height - 300}" fill="url(#ruling)"/>
    <text x="80" y="70" font-size="30" fill="#9db4d1">答题纸 Answer sheet</text>
    <text x="50%" y="${height - 60}" font-size="26" text-anchor="middle" fill="#9db4d1">${page}</text>`,
  )
}

const exerciseSlide = (title: string) =>
  svg(
    960,
    540,
    `<rect width="100%" height="100%" fill="#2b5fb0"/>
    <text x="50%" y="290" font-size="60" text-anchor="middle" fill="#fff">${title}</text>`,
  )

export function paperRoutes(routes: Router): void {
  routes.signedIn('GET', '/v/dot_matrix/get_dot_matrix_address_file_url', ({ request, text }) => {
    const address = text('dot_matrix_address')
    // A malformed address throws in `pageAt`, so no link to it is handed out. The page type is 3
    // for A3 and 4 for A4.
    return { url: `${request.base}/paper/${address}.svg`, page_type: pageAt(address).isA3 ? 3 : 4 }
  })
  routes.open('GET', '/paper/{address}.svg', ({ text }) => printedPage(text('address')))
  routes.open('GET', '/free-exercise/cover.svg', () => exerciseSlide('纸笔随堂练'))
  routes.open('GET', '/free-exercise/sheet.svg', () => exerciseSlide('请用点阵笔在纸上作答'))
}
