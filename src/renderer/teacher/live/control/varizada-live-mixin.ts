import { useTimers } from '@/renderer/common/use-timers'
import { ensureVarizadaLive, rtcEngine, varizadaLive } from '@/renderer/features/live/engine/varizada-live'
import { isLiving, liveConfig } from '@/renderer/features/live/source-config'
import { LiveCanvasLayout, LiveMediaType } from '@/shared/constants'
import { useStore } from '@/store'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { useLivePictures } from '../layouts/use-live-pictures'
import { initSpeakers, refreshDisplays } from './device-lists'
import { useDispatcher, type DispatcherHost } from './use-dispatcher'
import { changePreview, previewCurrentLayout, useSources } from './use-sources'

export interface LiveHost extends DispatcherHost {
  /** False on the preset page. */
  isLesson: boolean
  /** The engine's mix follows the current layout after this many quiet milliseconds. Omit for sound only. */
  previewDelay?: number
}

/** What every view that drives a live has: the window's engine, its sources and the command dispatcher. */
export function varizadaLiveMixin(host: LiveHost) {
  const { state } = useStore()
  const { after } = useTimers()
  const sources = useSources(host.isLesson)
  const dispatcher = useDispatcher(host, sources)

  const currLayout = computed(() => state.live.currSlide?.name ?? LiveCanvasLayout.USER_OVERLAY)
  const isReady = ref(false)
  let rendererId: number | undefined
  let isMounted = true
  onScopeDispose(() => (isMounted = false))

  let cancelPreview = () => {}
  function debouncePreview(): void {
    cancelPreview()
    if (host.previewDelay !== undefined) cancelPreview = after(host.previewDelay, previewCurrentLayout)
  }
  watch(() => state.live.currSlide, debouncePreview)

  watch([() => state.displays, () => state.mainDisplayId], () => {
    if (state.live.liveParams.streamType !== LiveMediaType.AUDIO) void refreshDisplays()
  })

  /** Takes the window's engine, or creates it. An engine that comes after the view has gone is destroyed. */
  async function initVarizadaEngine({ appId, appToken }: { appId?: string; appToken?: string } = {}) {
    if (varizadaLive.value) return
    const engine = await ensureVarizadaLive({ appId, appToken, enableShm: true })
    if (!isMounted && !isLiving()) engine.destroy()
  }

  /** Shows the mixed picture in the canvas editor, if the view has one. */
  function startPreview(): void {
    const view = document.getElementById('J_preview')
    if (view) rendererId = varizadaLive.value?.previewCanvasView(view)
  }

  /** Unless a live runs, this also frees the camera. */
  function stopPreview(): void {
    if (rendererId) varizadaLive.value?.stopPreview(rendererId)
    rendererId = undefined
    if (isLiving()) return
    rtcEngine.value?.disableLocalVideo()
    rtcEngine.value?.stopNetworkProbeTest()
  }

  /** Starts the sources that the settings enable, in the current layout, and then sets `isReady`. */
  async function initDevice(): Promise<void> {
    if (!liveConfig().useWebGL) rtcEngine.value?.setUseWebGl(false)
    rtcEngine.value?.enableVideo()
    previewCurrentLayout()
    startPreview()
    isReady.value = await sources.initSources(liveConfig())
  }

  return {
    ...useLivePictures(),
    ...dispatcher,
    currLayout,
    isReady,
    initVarizadaEngine,
    initDevice,
    initSpeakers,
    changePreview,
    startPreview,
    stopPreview,
  }
}
