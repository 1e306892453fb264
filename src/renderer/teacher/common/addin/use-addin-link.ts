import { bridge } from '@/renderer/common/bridge'
import { indexIpc } from '@/renderer/common/index-ipc'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import type { FromAddin } from '@/shared/addin-messages'
import { AddinActionName, AddinStatusMap, sceneStatusMap } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import type { User } from '@/shared/records/user'
import { useStore } from '@/store'
import { until } from '@vueuse/core'
import { watch, type Ref } from 'vue'
import { useRouter } from 'vue-router'
import { comeToFront, helloexeInit, settopwnd, updateUser, updateUserForMac } from './messages'
import { changeOpenPresentations, noteClosed, presentationOpened } from './open-presentations'
import { reportAddinOPEvent, reportStartupTimeFromAddin } from './reports'
import { useAddinAccount, type AccountPage } from './use-addin-account'
import { useAddinMessages } from './use-addin-messages'
import { macAddinHelloMixin } from './mac-addin-hello-mixin'

/** What the add-in can ask of a page. A request that the current page has no member for is skipped. */
interface AddinPage extends AccountPage {
  lessonId?: Readonly<Ref<Id>>
  endLesson?: () => unknown
  /** Enters the teacher's running lesson. */
  resumeLesson?: () => unknown
  getAIAgents?: (user: User) => unknown
  /** The user may not go on to a lesson yet. */
  isBlocked?: () => boolean
}

/**
 * The main window's side of the link with the presentation add-in, for the pages that take part in it: home,
 * sign-in, class opening and lesson. The slide show itself is the lesson page's (`teacher/addin`).
 */
export function useAddinLink(page: AddinPage = {}) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const router = useRouter()
  const confirm = useOwnConfirm()
  const lessonId = () => page.lessonId?.value

  watch(
    () => state.user,
    (user, before) => {
      if (state.addinStatus === AddinStatusMap.NO) return
      if (bridge.platform !== 'darwin') updateUser(user)
      else if (!sameId(user?.id, before?.id)) updateUserForMac(user)
    },
  )

  /** The class-opening page proposes it as the lesson's title. */
  const setFilename = (filename: string) =>
    dispatch('setLessonTitleInfo', { ...state.lessonTitleInfo, filename })

  async function newlessonHandle({ title, path }: FromAddin<'newlesson'>): Promise<void> {
    if (page.isBlocked?.()) return bridge.send('show-main-win')
    if (path) void changeOpenPresentations({ currPath: path })
    const isOpen = router.currentRoute.value.name === 'classOpening'
    if (!isOpen) await router.push({ name: 'classOpening', query: { from: 'addin' } })
    // Only now, because a lesson page clears the title when it closes.
    if (title) setFilename(title)
    bridge.send(isOpen ? 'pre-index-class-open' : 'open-lesson')
    setTimeout(() => dispatch('sendAddinMsg', { op: 'newlesson', hwnd: state.handle }), isOpen ? 150 : 200)
  }

  function openSettings(route: string): void {
    indexIpc.openSetting({ router: route, from: 'addin' })
    setTimeout(async () => {
      // Not every shell knows it as soon as the window opens.
      const handle = await until(() => state.settingHandle).toBeTruthy({ timeout: 10_000 })
      if (handle) settopwnd(handle)
    }, 350)
  }

  const shared = {
    endlesson({ isUncertain }: { isUncertain?: boolean }) {
      if (!isUncertain || !page.endLesson) return page.endLesson?.()
      comeToFront()
      return confirm({
        data: {
          title: t('index.isendclass'),
          message: t('index.endclasstips'),
          confirmText: t('index.endclass'),
          cancelText: t('common.cancel'),
          showCancel: true,
        },
        confirm: () => void page.endLesson?.(),
      })
    },
    showpresfailed({ isfinal, isreadonly }: { isfinal?: boolean; isreadonly?: boolean }) {
      if (!isfinal && !isreadonly) return
      comeToFront()
      const message = t('teacher.showpresfailed')
      confirm({ data: { title: t('teacher.tips'), message, confirmText: t('common.iknown') } })
    },
    aboutus: () => openSettings('aboutus'),
    feedback: () => openSettings('help'),
    settings: () => openSettings('regular-set'),
    addinreport(report: FromAddin<'addinreport'>) {
      if (!report.client || !report.button) return
      const name = report.button === 'upload' ? AddinActionName.UPLOAD_COLLECTION : report.name
      reportAddinOPEvent({ ...report, name }, lessonId())
    },
  }

  if (bridge.platform === 'darwin') macAddinHelloMixin(lessonId, shared, () => page.isBlocked?.() ?? false)

  useAddinMessages({
    ...shared,
    helloexe({ curpresname }) {
      // A request of the last link is never answered.
      dispatch('setActivated', false)
      helloexeInit(lessonId())
      if (curpresname && !lessonId()) setFilename(curpresname)
    },
    closeconnection() {
      dispatch('setVisibleAddin', false)
      // A document of ours goes on being taught.
      if (!state.visibleLesson) dispatch('setPresentation', null)
      bridge.send('set-always-top', { alwaysOnTop: false })
      setFilename('')
    },

    newlesson: newlessonHandle,
    resumelesson: () => page.resumeLesson?.(),
    prepassistantpermission: () => state.user && page.getAIAgents?.(state.user),

    presentationopened(message) {
      void presentationOpened(message)
      if (message.name && !lessonId()) setFilename(message.name)
    },
    presentationclosed: noteClosed,
    prestitle: ({ title }) => title && setFilename(title),
    renewpresconfirm: () => dispatch('sendAddinMsg', { op: 'startupload' }),

    requestmainwnd: () => dispatch('sendAddinMsg', { op: 'requestmainwnd', hwndmain: state.handle }),
    resetwndpos: message => dispatch('setAddinRect', { ...message }),
    activated: () => dispatch('setActivated', false),
    activate() {
      if (state.scene !== sceneStatusMap.ADDINSCREENING) bridge.send('toggle-win-focus', { focus: true })
    },

    lumostarttime: reportStartupTimeFromAddin,
  })
  const account = useAddinAccount(page)
  bridge.send('main-renderer-ready')
  return account
}
