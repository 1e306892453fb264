import { getPixelRatio, sleep } from '@/renderer/common/common-utils'
import { encodePicture } from '@/renderer/common/encode-picture'
import { libraryUrl } from '@/renderer/common/library-url'
import {
  getDocument,
  GlobalWorkerOptions,
  PDFDataRangeTransport,
  type PDFDocumentProxy,
  type PDFPageProxy,
} from 'pdfjs-dist'
import rendererUrl from 'pdfjs-dist/build/pdf.renderer.min.mjs?url'
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url'

export interface PdfDocument {
  total: number
  /** Of the first page as it is displayed, in points. */
  width: number
  height: number
  /** A page as a JPEG. `index` counts from 0. */
  draw: (index: number) => Promise<Blob>
}

/** Why a document cannot be opened. */
export class PdfError extends Error {
  constructor(
    readonly reason: 'pdfbroken' | 'pdfempty' | 'pdfgone' | 'pdflocked',
    options?: ErrorOptions,
  ) {
    super(reason, options)
  }
}

/** A large scan has hundreds of megabytes, and a page needs few of them. The rest follows when the reader has time. */
const partSize = 2 ** 20

/** A network drive may fail for a moment. Rejects with a `PdfError`. */
async function readPart(url: string, begin: number, end: number, signal: AbortSignal) {
  for (let attempt = 1; ; attempt++) {
    try {
      const reply = await fetch(url, { headers: { range: `bytes=${begin}-${end - 1}` }, signal })
      if (!reply.ok) throw new Error(`The file cannot be read (${reply.status}).`)
      const bytes = new Uint8Array(await reply.arrayBuffer())
      const size = Number(reply.headers.get('content-range')?.split('/')[1] ?? bytes.length)
      return { bytes, size }
    } catch (cause) {
      if (signal.aborted || attempt === 5) throw new PdfError('pdfgone', { cause })
    }
    await sleep(1000)
  }
}

/** A damaged file can claim millions, and their list alone would take all memory. */
const maxPages = 5000

/** Why a document cannot be opened. Undefined if it can. */
export async function findPdfFault(url: string): Promise<PdfError['reason'] | undefined> {
  const attempt = new AbortController()
  try {
    await openPdf(url, attempt.signal)
    return undefined
  } catch (error) {
    return (error as PdfError).reason
  } finally {
    attempt.abort()
  }
}

/** Rejects with a `PdfError`. The document and its worker live until `signal` aborts. */
export async function openPdf(url: string, signal: AbortSignal): Promise<PdfDocument> {
  try {
    const start = await readPart(url, 0, partSize, signal)
    if (start.size === 0) throw new PdfError('pdfempty')
    const parts = new PDFDataRangeTransport(start.size, start.bytes)
    GlobalWorkerOptions.workerSrc = workerUrl
    // Drawn in the page, a detailed slide would wait for dozens of frames, which are rare while the computer is busy.
    GlobalWorkerOptions.rendererSrc = rendererUrl
    // Without these files, text in fonts that are not embedded and JPEG 2000 pictures are silently left out.
    const task = getDocument({
      range: parts,
      rangeChunkSize: partSize,
      disableStream: true,
      cMapUrl: libraryUrl('pdfjs-dist/cmaps/'),
      iccUrl: libraryUrl('pdfjs-dist/iccs/'),
      standardFontDataUrl: libraryUrl('pdfjs-dist/standard_fonts/'),
      wasmUrl: libraryUrl('pdfjs-dist/wasm/'),
    })
    // A document that is destroyed while it opens neither opens nor fails.
    const lost = new Promise<never>((_resolve, reject) => {
      parts.requestDataRange = (begin, end) =>
        void readPart(url, begin, end, signal)
          .then(({ bytes }) => parts.onDataRange(begin, bytes))
          .catch((error: PdfError) => {
            if (!signal.aborted) console.error('[pdf] the file is gone:', error.cause)
            reject(error)
            // Otherwise the pages that need this part would never finish loading.
            return task.destroy()
          })
    })
    signal.addEventListener('abort', () => void task.destroy())
    return await Promise.race([lost, describe(task.promise)])
  } catch (cause) {
    if (!signal.aborted) console.error('[pdf] cannot be opened:', cause)
    if (cause instanceof PdfError) throw cause
    throw new PdfError((cause as Error).name === 'PasswordException' ? 'pdflocked' : 'pdfbroken', { cause })
  }
}

async function describe(opening: Promise<PDFDocumentProxy>): Promise<PdfDocument> {
  const pdf = await opening
  if (pdf.numPages === 0) throw new PdfError('pdfempty')
  if (pdf.numPages > maxPages) throw new PdfError('pdfbroken')
  const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 })
  return { total: pdf.numPages, width, height, draw: async index => drawPage(await pdf.getPage(index + 1)) }
}

/** Each page is fitted into the same box, the slide area beside the page list, in the screen's own pixels. */
async function drawPage(page: PDFPageProxy): Promise<Blob> {
  const natural = page.getViewport({ scale: 1 })
  const fit = Math.min((screen.width - 280) / natural.width, (screen.height - 50) / natural.height)
  const viewport = page.getViewport({ scale: fit * getPixelRatio().sx })
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.floor(viewport.width))
  canvas.height = Math.max(1, Math.floor(viewport.height))
  try {
    await page.render({ canvas, viewport }).promise
    return await encodePicture(await createImageBitmap(canvas), 'image/jpeg', 0.92)
  } finally {
    page.cleanup()
    canvas.width = 0 // frees its pixels now rather than at the next garbage collection
  }
}
