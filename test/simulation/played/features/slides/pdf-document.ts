/** Files are only names here: "15 s" in one tells how long its drive takes, and "damaged" what it is. */
export class PdfError extends Error {
  constructor(readonly reason: string) {
    super(reason)
  }
}

const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds))

export async function openPdf(url: string, signal: AbortSignal) {
  const name = decodeURIComponent(url)
  await pause(1000 * Number(/(\d+) s/.exec(name)?.[1] ?? 0.2))
  signal.throwIfAborted()
  if (name.includes('damaged')) throw new PdfError('pdfbroken')
  async function draw(index: number): Promise<Blob> {
    await pause(200)
    return new Blob([`${name}, page ${index + 1}`], { type: 'image/jpeg' })
  }
  return { total: 6, width: 960, height: 540, draw }
}

export const findPdfFault = (url: string): Promise<string | undefined> =>
  openPdf(url, new AbortController().signal).then(
    () => undefined,
    (error: PdfError) => error.reason,
  )
