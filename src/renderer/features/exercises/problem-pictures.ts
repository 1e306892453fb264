/*
 * Prepares a problem's card for insertion by typesetting it, waiting for its pictures, and then
 * drawing its SVG files and outer tables to PNG data URLs. Drawings are keyed by address, tables
 * kept in page order, because the parser looks up the former and counts the latter. A drawing that
 * fails is left out, whereas a table that fails rejects the whole call.
 */
import { typeset } from './typeset'
import type { Bitmap, ProblemPictures } from './library-problem-parser'

const drawingScale = 4
const tableScale = 2
const loadTimeout = 15_000

/** Turns the drawings and tables of a shown problem into bitmaps. */
export async function takePictures(card: HTMLElement): Promise<ProblemPictures> {
  // A table can hold formulas and pictures.
  await typeset(card)
  const pictures = [...card.querySelectorAll('img')]
  // A picture that fails or takes too long only ends its own wait.
  await Promise.all(pictures.map(picture => withinTime(picture.decode()).catch(() => {})))

  const addresses = pictures.map(picture => picture.getAttribute('src')!).filter(src => src.endsWith('.svg'))
  const drawings = new Map<string, Bitmap>()
  for (const address of new Set(addresses)) {
    // The presentation program gets the file as it is if this fails.
    const drawing = await loadSvg(address).catch(error => console.error('Not drawn:', error))
    if (drawing) drawings.set(address, drawing)
  }
  const tables: Bitmap[] = []
  for (const table of card.querySelectorAll('table')) {
    // One inside another is part of its picture.
    if (!table.parentElement!.closest('table')) tables.push(await drawTable(table))
  }
  return { drawings, tables }
}

async function loadSvg(address: string): Promise<Bitmap> {
  const image = new Image()
  // Set before `src`, so that the request uses CORS; a canvas with a foreign picture loaded
  // otherwise refuses `toDataURL`.
  image.crossOrigin = 'anonymous'
  image.src = address
  await withinTime(image.decode())
  const canvas = document.createElement('canvas')
  // The reported size is the enlarged one: 100 by 50 becomes 400 by 200.
  const { width, height } = Object.assign(canvas, {
    width: image.naturalWidth * drawingScale,
    height: image.naturalHeight * drawingScale,
  })
  canvas.getContext('2d')!.drawImage(image, 0, 0, width, height)
  return { src: canvas.toDataURL('image/png'), width, height }
}

async function drawTable(table: HTMLTableElement): Promise<Bitmap> {
  const { snapdom } = await import('@zumer/snapdom')
  const canvas = await snapdom.toCanvas(table, {
    dpr: 1,
    scale: tableScale,
    embedFonts: true,
    reconcile: true,
  })
  // Here the size is the table's on the page, while the bitmap is drawn at twice that scale.
  return { src: canvas.toDataURL('image/png'), width: table.clientWidth, height: table.clientHeight }
}

function withinTime<T>(task: Promise<T>): Promise<T> {
  const timeout = new Promise<never>((_, reject) =>
    setTimeout(() => reject(new Error('took too long')), loadTimeout),
  )
  return Promise.race([task, timeout])
}
