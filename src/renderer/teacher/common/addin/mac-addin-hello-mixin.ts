import { bridge } from '@/renderer/common/bridge'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useOpenSignedOn } from '@/renderer/ui/use-open-signed-on'
import type { FromMacAddin } from '@/shared/addin-messages'
import { InstallStatus } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { useRouter } from 'vue-router'
import { replyHello, tryFullscreen } from './messages'
import { changeOpenPresentations, noteClosed, noteOpened, whenChanged } from './open-presentations'
import { cancelTryFullscreen, isSameFile, isStillWanted, scheduleTryFullscreen } from './try-fullscreen-timer'
import { useMacAddinMessages, type MacAddinHandlers } from './use-addin-messages'

/** A file that the client has just opened itself is shown within this time. */
const openingTime = 5000

/**
 * What the add-in on macOS asks of any page of the main window. `shared` are the handlers that Windows has too.
 * While the page `isBlocked`, no lesson can be started.
 */
export function macAddinHelloMixin(
  lessonId: () => Id | undefined,
  shared: MacAddinHandlers,
  isBlocked: () => boolean,
): void {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const router = useRouter()
  const confirm = useOwnConfirm()
  const openSignedOn = useOpenSignedOn()

  const setFilename = (filename: string) =>
    dispatch('setLessonTitleInfo', { ...state.lessonTitleInfo, filename })

  async function initNewlesson({ title, path }: FromMacAddin<'newlesson'>): Promise<void> {
    if (isBlocked()) return bridge.send('show-main-win')
    if (path) void changeOpenPresentations({ currPath: path })
    const isOpen = router.currentRoute.value.name === 'classOpening'
    if (!isOpen) await router.push({ name: 'classOpening', query: { from: 'addin' } })
    // Only now, because a lesson page clears the title when it closes.
    if (title) setFilename(title)
    setTimeout(
      () => {
        if (!isOpen) bridge.send('open-lesson')
        bridge.send('show-main-win')
        bridge.send('set-always-top', { alwaysOnTop: true })
      },
      isOpen ? 0 : 120,
    )
  }

  async function recordOpenedPresentation({ path, name }: FromMacAddin<'presentationopened'>): Promise<void> {
    await whenChanged()
    const { currPath, list } = state.allPresentation
    const last = list.at(-1)
    if (path) {
      if (isStillWanted(path) ?? isSameFile(currPath, path)) scheduleTryFullscreen(path, 3000)
      noteOpened(path, name)
    } else {
      cancelTryFullscreen()
      if (last?.from === 'exe' && isStillWanted(last.path) && Date.now() - last.openTime < openingTime)
        tryFullscreen(last.path)
    }
    if (name && !lessonId()) setFilename(name)
  }

  /** Outside a lesson the window has a transparent margin. */
  const look = () => ({ title: t('student.tip'), noshadow: !lessonId() })
  function notice(message: string): void {
    // The settings, where the teacher has asked for the add-in, may have been open above PowerPoint.
    bridge.send('show-main-win')
    confirm({ data: { ...look(), message, confirmText: t('common.iknown') } })
  }

  function confirmInstall(): void {
    // The teacher decides outside a lesson.
    if (lessonId()) return
    confirm({
      data: {
        ...look(),
        message: t('addin.TipsSettingInstall'),
        confirmText: t('addin.Install'),
        cancelText: t('addin.NotInstall'),
        showCancel: true,
      },
      confirm() {
        dispatch('setAddin', { installStatus: InstallStatus.INSALL })
        dispatch('sendMacAddinMsg', { op: 'install' })
      },
      cancel: () => dispatch('setAddin', { installStatus: InstallStatus.REJECT }),
    })
  }

  useMacAddinMessages({
    ...shared,
    hello({ curpresname }) {
      replyHello(lessonId())
      if (curpresname && !lessonId()) setFilename(curpresname)
    },
    install: confirmInstall,
    version: ({ version }) =>
      notice(t(Number(version) === -1 ? 'addin.TipsNoPowerPoint' : 'addin.TipsVersionLow')),
    installfailed: () => notice(t('addin.TipsInstallFailed')),
    permissionrefused: ({ permission }) =>
      notice(t(permission === 'automation' ? 'addin.TipsNoAutomation' : 'addin.TipsNoPictures')),
    powerpointbusy: () => notice(t('addin.TipsPowerPointBusy')),

    newlesson: initNewlesson,
    presentationopened: recordOpenedPresentation,
    presentationclosed: noteClosed,

    announcement: () => openSignedOn('/link/publish_links2classroom'),
    webpaper: () => openSignedOn('/v2/web/repository/paperlib?autoOpen=true'),
  })
}
