import { bridge } from '@/renderer/common/bridge'
import { eventBus } from '@/renderer/common/event-bus'
import { varizadaLive } from '@/renderer/features/live/engine/varizada-live'
import { encoderPreset, liveConfig } from '@/renderer/features/live/source-config'
import { LiveCanvasLayout } from '@/shared/constants'
import type { LiveLayout } from '@/shared/records/live'
import { useStore } from '@/store'
import { cloneFnJSON } from '@vueuse/core'
import { nextTick, onScopeDispose } from 'vue'
import { liveSettingTable } from '../layouts/live-database'
import { liveLayoutMixin } from '../layouts/live-layout-mixin'
import { liveUid, storedLayoutName } from '../layouts/stored-layouts'
import { useConfigMirror } from '../control/use-config-mirror'
import { varizadaLiveMixin, type LiveHost } from '../control/varizada-live-mixin'

const { USER_OVERLAY, CUSTOM } = LiveCanvasLayout
const layoutOfRecordMode: Partial<Record<string, LiveLayout['name']>> = { 1: USER_OVERLAY, 2: CUSTOM }

/** For the start dialog and the preset page: opens the engine on what the teacher set up last time. */
export function useLiveEditor(host: Omit<LiveHost, 'previewDelay'>) {
  const { state, dispatch } = useStore()
  const live = varizadaLiveMixin({ ...host, previewDelay: 20 })
  let starting: Promise<void> | undefined
  const layouts = liveLayoutMixin({
    isLesson: host.isLesson,
    changePreview: live.changePreview,
    devicesStarted: () => starting,
  })
  useConfigMirror(() => live.isReady.value)
  let isClosed = false
  onScopeDispose(() => (isClosed = true))

  /** Applies the device settings that were stored with the layout, and returns its row. */
  async function restoreSetting(name: string) {
    const setting = await liveSettingTable.getLiveSetting(liveUid(), name)
    const config = setting?.deviceConfig
    if (config) {
      const screen = { ...config.screen, enable: config.screen.enable || name === USER_OVERLAY }
      dispatch('live/setVarizadaConfig', { ...config, screen })
    }
    return setting
  }

  /** The template may name another quality than the one that the engine is mixing in by now. */
  async function loadTemplateInBackground(): Promise<void> {
    const { videoEncoder } = liveConfig()
    await layouts.getLiveLayoutTpl()
    if (!isClosed && liveConfig().videoEncoder !== videoEncoder)
      eventBus.emit('LIVE_SETTING', { command: 'VideoEncoder', val: encoderPreset() })
  }

  /** This computer's copy of the last layout if it is recent enough, else the one that the service names. */
  async function chooseLayout(maxAge: number): Promise<LiveLayout | undefined> {
    const storedName = storedLayoutName() ?? USER_OVERLAY
    const setting = await restoreSetting(storedName)
    if (setting?.layout && Date.now() - setting.updateTime <= maxAge) {
      void loadTemplateInBackground()
      return layouts.correctionLayoutData(setting.layout)
    }
    const template = await layouts.getLiveLayoutTpl()
    const name = layoutOfRecordMode[String(template?.recordMode)] ?? storedName
    const { slides } = state.live
    return cloneFnJSON(slides.find(layout => layout.name === name) ?? slides[0] ?? null) ?? undefined
  }

  /** Without `engineParams` there is no preview, but the layouts can be edited. */
  async function open(maxAge: number, engineParams?: { appId?: string; appToken?: string }): Promise<void> {
    const layout = await chooseLayout(maxAge)
    if (isClosed || !layout) return
    // Before the engine, which reports the ids of its shared pictures as it is created.
    dispatch('live/setCameraShmId', null)
    live.initEmitterEvents()
    if (engineParams) await live.initVarizadaEngine(engineParams)
    if (isClosed) return

    dispatch('live/setCurrSlide', layout)
    layouts.applyShapeLimit(layout.name)
    await nextTick()
    await (starting = live.initDevice())
  }

  /** Also keeps the devices under the saved layout: they may have been set before the switch to it. */
  async function saveLiveConfig() {
    const setting = { uid: liveUid(), layoutName: live.currLayout.value, deviceConfig: liveConfig() }
    if (live.isReady.value) await liveSettingTable.saveLiveSetting(setting)
    return layouts.saveLiveConfig()
  }

  /** Frees the devices and closes the floating camera. */
  function destroyVarizadaEngine(): void {
    isClosed = true
    live.stopPreview()
    dispatch('live/setCurrSlide', null)
    varizadaLive.value?.destroy()
    bridge.send('close-live-avatar')
    dispatch('live/setResources', [])
  }

  return { live, layouts, open, saveLiveConfig, destroyVarizadaEngine }
}
