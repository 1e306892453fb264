import { samplePdf } from '../../scripts/sample-pdf'
import type { Caller } from '../../service/caller'
import type { ClientUnderTest } from './client'
import type { Lesson } from './lesson'
import { pageStore } from './page-store'
import { School } from './school'
import { waitFor } from './waiting'

export interface PdfOptions {
  /** By default the sample lecture, cut to so many `pages`. */
  pdf?: Buffer
  pages?: number
  name?: string
}

/**
 * Opens a PDF in a client that is in a lesson, without waiting for the document. It writes to the page's store as
 * the actions bar does, because the file chooser is a slow window and allows one file in five seconds.
 */
export async function openPdf({ page }: ClientUnderTest, options: PdfOptions = {}): Promise<void> {
  const { pages = 3, pdf = samplePdf(pages), name = '机械振动.pdf' } = options
  await page.evaluate(`(async () => {
    const { dispatch } = await ${pageStore}
    const url = URL.createObjectURL(await (await fetch('data:;base64,${pdf.toString('base64')}')).blob())
    dispatch('setPdfURL', { url, name: ${JSON.stringify(name)}, time: Date.now() })
    dispatch('setVisibleLesson', true)
  })()`)
}

/** Opens a PDF and starts its show, as the teacher's phone would. Takes about three seconds. */
export async function showPdf(
  client: ClientUnderTest & Lesson,
  options?: PdfOptions,
): Promise<{ presentationId: string }> {
  const lesson = async () => (await client.state())['lesson'] as { presentation?: string }
  const before = (await lesson()).presentation
  await openPdf(client, options)
  await waitFor(async () => (await lesson()).presentation !== before, 'the presentation')
  await client.page.locator('.teacher-index.lesson-qr').waitFor()
  await new School(client.service).push(client.lessonId, { op: 'tryshowpresentation' })
  await client.page.locator('.teacher-index.lessoning').waitFor()
  return { presentationId: (await lesson()).presentation! }
}

/** The pictures' addresses, as a student gets them. */
export async function covers(school: School, inviteCode: string, presentationId: string): Promise<string[]> {
  return coversOn((await school.checkIn('王梓涵', inviteCode)).phone, presentationId)
}

/** The same for a student who is in the lesson, also after its end. */
export async function coversOn(phone: Caller, presentationId: string): Promise<string[]> {
  const reply = await phone.get<{ slides: { cover: string }[] }>(
    `/api/v3/lesson/presentation/fetch?presentation_id=${presentationId}`,
  )
  return reply.data.slides.map(({ cover }) => cover)
}
