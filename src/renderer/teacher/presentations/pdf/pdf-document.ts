import { getPixelRatio } from '@/renderer/common/common-utils'
import { encodePicture } from '@/renderer/common/encode-picture'
import { libraryUrl } from '@/renderer/common/library-url'
import { getDocument, GlobalWorkerOptions, type PDFPageProxy } from 'pdfjs-dist'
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
    readonly reason: 'pdfbroken' | 'pdfempty' | 'pdflocked',
    options?: ErrorOptions,
  ) {
    super(reason, options)
  }
}

/** Rejects with a `PdfError`. The document and its worker live until `signal` aborts. */
export async function openPdf(url: string, signal: AbortSignal): Promise<PdfDocument> {
  try {
    const data = await (await fetch(url, { signal })).arrayBuffer()
    signal.throwIfAborted()
    if (data.byteLength === 0) throw new PdfError('pdfempty')
    GlobalWorkerOptions.workerSrc = workerUrl
    // Drawn in the page, a detailed slide would wait for dozens of frames, which are rare while the computer is busy.
    GlobalWorkerOptions.rendererSrc = rendererUrl
    // Without these files, text in fonts that are not embedded and JPEG 2000 pictures are silently left out.
    const task = getDocument({
      data,
      cMapUrl: libraryUrl('pdfjs-dist/cmaps/'),
      iccUrl: libraryUrl('pdfjs-dist/iccs/'),
      standardFontDataUrl: libraryUrl('pdfjs-dist/standard_fonts/'),
      wasmUrl: libraryUrl('pdfjs-dist/wasm/'),
    })
    signal.addEventListener('abort', () => void task.destroy())
    const pdf = await task.promise
    if (pdf.numPages === 0) throw new PdfError('pdfempty')
    const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 })
    return { total: pdf.numPages, width, height, draw: async index => drawPage(await pdf.getPage(index + 1)) }
  } catch (cause) {
    if (cause instanceof PdfError) throw cause
    throw new PdfError((cause as Error).name === 'PasswordException' ? 'pdflocked' : 'pdfbroken', { cause })
  }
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
