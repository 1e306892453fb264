/**
 * What the add-in on macOS asks for while a presentation is edited. On both systems it keeps what lies beside that off the
 * slides.
 */
import type { FromMacAddin } from '@/shared/addin-messages'
import type { AddinProblem } from '@/shared/records/addin'
import { storeSession } from './cookies'
import { lumo } from './lumo'
import {
  exerciseLibWindow,
  problemSideWindow,
  uploadCardsWindow,
  userCardWindow,
  webVideoWindow,
} from './windows/authoring-windows'
import { aiProblemsMacWindow } from './windows/ai-problems-mac-window'
import { aiAssistantWindow, assistantToolbarWindow } from './windows/assistant-windows'
import { isScreening } from './windows/slide-show'

type Handlers = { [Op in FromMacAddin['op']]?: (message: FromMacAddin<Op>) => void }

/** For the add-in link, which receives these messages. */
export const authoringMessages = {
  editproblem: showProblemSetting,
  closeproblem: closeProblemSetting,
  enableinsert: () => problemSideWindow.send('blank-enable', { enable: true }),
  disableinsert: () => problemSideWindow.send('blank-enable', { enable: false }),

  problib() {
    // A second request starts the page anew, at the stored place in the library.
    exerciseLibWindow.win?.webContents.reload()
    exerciseLibWindow.show()
    lumo.main.minimize()
  },
  closeproblib: closeLibrary,
  insertprobresult(message) {
    if (exerciseLibWindow.isVisible()) lumo.store.dispatch('setMacAddinMsg', message)
  },

  insertwebvideo() {
    webVideoWindow.show()
    lumo.main.minimize()
  },
  moocchooser: () => showBeside({ route: 'mooc' }),
  moocpreview: showPreview,
  tryshowmoocmenu(message) {
    if (problemSideWindow.isVisible()) showPreview(message)
  },
  closemoocpreview() {
    if (problemSideWindow.isVisible() && problemSideWindow.router !== 'problem') problemSideWindow.close()
  },

  uploadconfirm({ path, ispaper }) {
    uploadCardsWindow.show({
      route: 'upload-cards',
      ...(ispaper && { query: { paper: ispaper } }),
    })
    lumo.store.dispatch('setAddin', { libs: { presPath: path } })
    // The deck's record names the session, which the web site's pages renew.
    storeSession().catch(error => console.error('[cookies] exception:%s', error))
    lumo.main.minimize()
  },
  userprofile() {
    userCardWindow.show()
    lumo.main.minimize()
  },
} satisfies Handlers

function showBeside(target: Parameters<typeof problemSideWindow.show>[0]): void {
  problemSideWindow.show(target)
  lumo.main.minimize()
}

function showPreview({ videoId, fileType }: Pick<FromMacAddin<'moocpreview'>, 'videoId' | 'fileType'>): void {
  const route = `preview/${encodeURIComponent(videoId)}`
  showBeside({ route, query: { type: fileType, from: 'addin' } })
}

function closeLibrary(): void {
  if (exerciseLibWindow.isVisible()) exerciseLibWindow.close()
}

function showProblemSetting({ problem, aggressive }: FromMacAddin<'editproblem'>): void {
  if (isScreening()) return
  // The add-in may have sent the slide's problem before.
  if (problem) lumo.store.dispatch('setProblem', readProblem(problem))
  if (!aggressive) return
  // In this order, so that PowerPoint never gets its full width in between.
  showBeside({ route: 'problem' })
  closeLibrary()
}

/** Returns null for an unreadable problem: the editor would save the one before on this slide. */
function readProblem(problem: string): AddinProblem | null {
  try {
    return JSON.parse(problem) as AddinProblem
  } catch (error) {
    console.error('showProblemSetting error:', error)
    return null
  }
}

/** Also for when the presentation closes or its slide show begins. */
export function closeProblemSetting(): void {
  problemSideWindow.close()
  lumo.store.dispatch('setProblem', null)
}

/** They would lie over the slides, some with the right answers. */
const besidePresentation = [
  ...[problemSideWindow, exerciseLibWindow, webVideoWindow, uploadCardsWindow, userCardWindow],
  ...[aiProblemsMacWindow, aiAssistantWindow, assistantToolbarWindow],
]

type Presenter = 'PowerPoint' | 'lesson page'
/** Who shows slides. The lesson page has begun to before PowerPoint reports the end of its show. */
const presenters = new Set<Presenter>()

/** The add-in reports PowerPoint's shows in the same way on both systems. */
export function followShows(): void {
  lumo.store.subscribe(({ type, payload }) => {
    const isMessage = type === 'setAddinMsg' || type === 'setMacAddinMsg'
    if (isMessage && payload?.op === 'beginslideshow') clearForShow('PowerPoint')
    if (isMessage && payload?.op === 'showfinished') restoreAfterShow('PowerPoint')
    // PowerPoint has quit or crashed.
    if (type === 'setAllPresentation' && payload.list.length === 0) restoreAfterShow('PowerPoint')
  })
}

export function clearForShow(presenter: Presenter): void {
  presenters.add(presenter)
  for (const { suspend } of besidePresentation) suspend()
}

export function restoreAfterShow(presenter: Presenter): void {
  presenters.delete(presenter)
  if (presenters.size > 0) return
  for (const { resume } of besidePresentation) resume()
}
