import { samplePdf } from '../../scripts/sample-pdf'
import type { ClientUnderTest } from './client'

export interface PdfOptions {
  /** By default the sample lecture, cut to so many `pages`. */
  pdf?: Buffer
  pages?: number
  name?: string
}

/** Opens a PDF in a client that is in a lesson. It does not wait for the document. */
export async function openPdf({ page }: ClientUnderTest, options: PdfOptions = {}): Promise<void> {
  const { pages = 3, pdf = samplePdf(pages), name = '机械振动.pdf' } = options
  await page.locator('input[type=file][accept*=pdf]').first().setInputFiles({ name, mimeType: 'application/pdf', buffer: pdf })
}
