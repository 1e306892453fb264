import { bridge } from '@/renderer/common/bridge'
import { qiniuUploader } from '@/renderer/common/qiniu-uploader'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { AddinStatusMap, ScreenShotState } from '@/shared/constants'
import { useStore } from '@/store'
import { useEventListener, useWindowSize } from '@vueuse/core'
import { onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { captureDisplay, type FrozenFrame } from './capture'
import { useScreenshotRect } from './use-screenshot-rect'
import type { ScreenshotVariant } from './variants'

/** One display's shots from start to end: the frozen frame, the agreement with the other displays, and closing. */
export function useScreenshotCapture(displayId: string, variant: ScreenshotVariant) {
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const { t } = useI18n()
  const toast = useToast()
  const display = reactive(useWindowSize())
  const selection = useScreenshotRect(display)
  const { status } = selection

  const frame = shallowRef<FrozenFrame>()
  /** The lecture companion has answered during this shot. */
  const hasPerm = ref(false)
  /** The current shot. It is aborted when the page resets. */
  let shot: AbortController | undefined
  /** The window is on the screen. It stays there for a moment after a picture was sent. */
  let isShown = false
  let cancelClose = () => {}

  function initScreenShot(): void {
    // A second capture would show the first one's dimmed picture, and lose its marks.
    if (shot) return
    cancelClose()
    reset()
    isShown = true
    const { signal } = (shot = new AbortController())
    captureDisplay(displayId, signal).then(
      captured => (frame.value = captured),
      error => {
        if (signal.aborted) return
        console.error('Capturing the screen failed:', error)
        // Most likely the system forbids it. Without a picture the window would only take the clicks.
        toast({ message: t('meeting.nopermissiontoshare'), type: 'warning', duration: 3000 })
        cancelClose = after(3000, handleClose)
      },
    )
    qiniuUploader.init()
    if (variant.hasCompanion)
      bridge.send('send-msg-to-lecture-assistant', { op: 'ScreenshotReady', data: {} })
  }

  function reset(): void {
    shot?.abort()
    shot = frame.value = undefined
    hasPerm.value = false
    selection.reset()
  }

  function handleClose(): void {
    reset()
    cancelClose()
    cancelClose = after(20, () => bridge.send('close-screenshot', { isRestoreLesson: true }))
    if (variant.activatesAddin && state.addinStatus === AddinStatusMap.SCREENING) {
      dispatch('sendAddinMsg', { op: 'activate', active: true })
    }
  }

  /** The picture has left: clears the screen now and closes shortly after. The companion keeps the focus it took. */
  function finish(receiver: 'class' | 'companion'): void {
    reset()
    // The other displays take part in the next shot, which may come before this one closes.
    bridge.send('screenshot-select-screen', { displayId, isDone: true })
    cancelClose = after(variant.closeDelay, () => {
      if (receiver === 'class') handleClose()
      else bridge.send('close-screenshot', { isRestoreLesson: false })
    })
  }

  function handlePress(event: PointerEvent): void {
    // Also before the picture is there: the rectangle shows together with it.
    if (shot && selection.handleStartRect(event)) bridge.send('screenshot-select-screen', { displayId })
  }

  /** Keys go to the display under the pointer. */
  function handleHover(): void {
    if (state.displays.length < 2 || status.value !== ScreenShotState.INIT || !frame.value) return
    bridge.send('screenshot-focus', { displayId })
  }

  const listeners = [
    bridge.on('allow-screenshot', initScreenShot),
    bridge.on('screenshot-reset', () => {
      isShown = false
      cancelClose()
      reset()
    }),
    bridge.on('screenshot-select-screen', selected => {
      if (selected.displayId === displayId) return
      if (selected.isDone) reset()
      else selection.reset(ScreenShotState.DISABLE)
    }),
    bridge.on('message-from-process', ({ op }) => {
      if (op === 'hello' && variant.hasCompanion) hasPerm.value = true
    }),
  ]
  onScopeDispose(() => {
    for (const stop of listeners) stop()
    reset()
  })

  useEventListener('pointerdown', handlePress)
  useEventListener('pointerover', handleHover)
  useEventListener('keydown', ({ key }) => key === 'Escape' && handleClose())
  // The show that was captured has ended.
  watch(
    () => state.fullscreen,
    fullscreen => !fullscreen && isShown && handleClose(),
  )

  bridge.send('screenshot-has-ready', { displayId })
  initScreenShot()

  return { display, frame, hasPerm, selection, handleClose, finish }
}
