/*
 * Connects the page's `#player` element to the live stream and takes it down again. Starting leads
 * through the lazily loaded FLV kernel, or the HLS player, to the element's `canplay` event, which
 * is what finally calls `play`. One abort signal per start links these steps, so each checks it
 * after waiting and a start that was replaced does nothing more. A second signal belongs to the
 * watch for long stalls, which runs beside the playback.
 */
import { storageAvailable } from '@/renderer/common/common-utils'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { useStore } from '@/store'
import { onScopeDispose, type Ref } from 'vue'
import type { FlvKernel } from './flv-kernel'

/** The video of a video live, or the audio element of an audio live. */
export const playerElement = () => document.querySelector<HTMLMediaElement>('#player')

/** Plays the store's `liveURL`, or its HLS form where FLV cannot be played. */
export function livePlaybackMixin(liveStatusTips: Ref<string>) {
  const { state, dispatch } = useStore()
  const { student } = state
  const { t } = useI18n()
  const toast = useToast()
  const { after } = useTimers()

  /** Aborting it ends the player, also one whose code is still loading. */
  let playback: AbortController | undefined
  let kernel: FlvKernel | undefined
  let stallWatch: AbortController | undefined
  let playLoading = false

  function setLoading(isLoading: boolean): void {
    // The tip is cleared only if this code was loading, so that a repeated stop doesn't wipe a
    // text set elsewhere.
    if (isLoading || playLoading) liveStatusTips.value = isLoading ? t('student.connecting') : ''
    playLoading = isLoading
  }

  function saveLiveStatus(): void {
    if (!storageAvailable(localStorage)) return
    localStorage.setItem(`live-status-${state.lesson?.lessonId}`, String(student.playState))
  }

  async function play(element: HTMLMediaElement, signal: AbortSignal): Promise<void> {
    // A refused `play()`, as when the browser blocks autoplay, becomes false. The loading tip goes
    // either way, but the status is saved only if it plays.
    const plays = await element.play().then(
      () => true,
      () => false,
    )
    if (signal.aborted) return
    setLoading(false)
    if (plays) saveLiveStatus()
  }

  async function load(element: HTMLMediaElement, signal: AbortSignal): Promise<void> {
    const { FlvKernel, isFlvSupported } = await import('./flv-kernel')
    // The player may have been stopped during the import. A kernel made now would be held by
    // nobody's signal.
    if (signal.aborted) return
    if (!isFlvSupported()) return loadHLS(element, signal)
    kernel = new FlvKernel({
      element,
      url: student.liveURL,
      business: { lessonid: state.lesson?.lessonId, uid: state.user?.id },
      // Stays until the new connection reaches `canplay` and `play` has settled.
      onReconnect: () => setLoading(true),
      onNetworkError: () => dispatch('student/setPlayState', 0),
    })
  }

  async function loadHLS(element: HTMLMediaElement, signal: AbortSignal): Promise<void> {
    const { supportHLS } = await import('./hls-player')
    if (!signal.aborted) supportHLS(element, student.liveurl?.hls ?? '', signal)
  }

  function initVarizada(): void {
    // Must come first, so that two players never feed the same element.
    destroyVarizada()
    const element = playerElement()
    if (!element) return
    const { signal } = (playback = new AbortController())
    setLoading(true)
    // Each reconnection pauses the element. Playing it any earlier would count as a stall.
    element.addEventListener('canplay', () => element.paused && void play(element, signal), { signal })
    load(element, signal).catch(error => {
      console.error('[initVarizada] exception:%s', error)
      // A start that was aborted must not close the one that took its place.
      if (!signal.aborted) dispatch('student/setPlayState', 0)
    })
  }

  function destroyVarizada(): void {
    playback?.abort()
    kernel?.destroy()
    kernel = undefined
    setLoading(false)
  }

  /** Suggests a lower definition after 10 s without progress. */
  function handleDefinitionListener(signal: AbortSignal): void {
    let cancel = () => {}
    function suggest(): void {
      if (signal.aborted || !student.hasDefinition || student.currDefinition === 0) return
      toast({ message: t('student.lowleveltips'), type: 'warning', duration: 5000 })
    }
    function handleWaiting(): void {
      // Only the latest `waiting` counts, so two of them 4 s apart lead to one suggestion, 14 s
      // after the first.
      cancel()
      cancel = after(10_000, suggest)
    }
    playerElement()?.addEventListener('waiting', handleWaiting, { signal })
    playerElement()?.addEventListener('timeupdate', () => cancel(), { signal })
  }

  function handleplayVideo(): void {
    initVarizada()
    stallWatch?.abort()
    const { signal } = (stallWatch = new AbortController())
    // If playback stops within these 5 s, the signal is already aborted and the listeners are not
    // added at all.
    after(5000, () => handleDefinitionListener(signal))
  }

  function handlestopVideo(): void {
    stallWatch?.abort()
    playerElement()?.pause()
    saveLiveStatus()
    // Before the teardown, which lets go of the kernel.
    kernel?.sendSummary()
    destroyVarizada()
  }

  /** The audio bar has no status line. */
  function tellIfConnecting(): void {
    if (playLoading && student.liveType === 1) {
      toast({ message: t('student.connecting'), type: 'info', duration: 3000 })
    }
  }

  function handleplay(): void {
    tellIfConnecting()
    initVarizada()
  }

  function handlestop(): void {
    // Asked first, because stopping resets `playLoading`.
    tellIfConnecting()
    handlestopVideo()
  }

  onScopeDispose(destroyVarizada)

  return { handleplay, handlestop, handleplayVideo, handlestopVideo, createFlvPlayer: initVarizada }
}
