import type { Page } from 'playwright-core'
import type { Caller } from '../../service/caller'
import type { DirectorProgram, DirectorSlide } from '../../src/shared/records/director'
import type { ClientUnderTest } from '../support/client'

const calls = '/api/v3/live/caster'

/** The scheme as the service has it. `teacher` comes from `school.phoneOf`. */
export const savedScheme = async (teacher: Caller, liveCasterId: number): Promise<DirectorProgram> =>
  (await teacher.get<DirectorProgram>(`${calls}/detail?liveCasterId=${liveCasterId}`)).data

interface SchemeOptions {
  /** By default the dark seminar template with its nine layouts. */
  templateId?: number
  /** Makes the scheme's slides from the template's. */
  slides?: (layouts: DirectorSlide[]) => DirectorSlide[]
  classroomId?: number
}

/** Creates a scheme on the service. */
export async function createScheme(
  teacher: Caller,
  { templateId = 2, slides, classroomId }: SchemeOptions = {},
): Promise<DirectorProgram> {
  const { liveCasterId } = (await teacher.post<DirectorProgram>(`${calls}/create`, { templateId })).data
  if (classroomId) await teacher.post(`${calls}/bind-classroom`, { liveCasterId, classroomId })
  if (slides) {
    const layouts = (await savedScheme(teacher, liveCasterId)).slides
    await teacher.post(`${calls}/update`, { liveCasterId, updateType: 'all', slides: slides(layouts) })
  }
  return savedScheme(teacher, liveCasterId)
}

/** Opens the director window on its index, and from there the editor if a scheme is given. */
export async function openDirector(client: ClientUnderTest, scheme?: DirectorProgram): Promise<Page> {
  await client.send('open-director')
  const page = await client.window('/director/index.html')
  await page.locator('.director-index[aria-busy="false"]').waitFor()
  if (scheme) {
    await page.locator(`.program-card[data-id="${scheme.liveCasterId}"] .open`).click()
    await page.waitForURL(/#\/edit\//)
  }
  return page
}

/** As the close button of the window's frame does. */
export const askToClose = (page: Page) => page.evaluate('void setTimeout(() => window.close())')
