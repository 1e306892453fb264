/*
 * Switches a live between its layouts and bundles the loading, saving and correcting of layouts
 * for the view that hosts it. A switch waits for the template, takes the old pictures off, makes a
 * copy of the chosen layout current and lays its pictures, then restores the devices once the host
 * has started them. The current layout lives in the shared store, so after each wait that matters
 * the code checks that its own target is still current.
 */
import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import { CanvasLimit, LiveCanvasLayout } from '@/shared/constants'
import type { LiveLayout } from '@/shared/records/live'
import { useStore } from '@/store'
import { cloneFnJSON } from '@vueuse/core'
import { computed, watch } from 'vue'
import { placeFloatingCamera, restoreSources } from './layout-devices'
import { correctionCustomLayoutData, correctionLayoutData } from './layout-rules'
import { liveSettingTable } from './live-database'
import {
  getLiveLayoutTpl,
  getVideoEncoder,
  initAllLayout,
  saveLiveConfig,
  templateLoaded,
} from './live-template'
import { currentLayout, liveUid } from './stored-layouts'
import { useLivePictures } from './use-live-pictures'

interface LayoutHost {
  /** False on the preset page. */
  isLesson: boolean
  /**
   * Called 300 ms after a switch has restored sources, with the layout that is current by then.
   */
  changePreview(layout: LiveLayout): void
  /** Resolves once the devices are set up. Their start settles the switches, so a layout's own come after it. */
  devicesStarted?: () => Promise<unknown> | undefined
}

/** The three layouts of a video live: loading, switching and saving them. */
export function liveLayoutMixin(host: LayoutHost) {
  const { t, locale } = useI18n()
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const pictures = useLivePictures()
  // The quality titles are translated text, so a new language needs them built again. The first
  // build is up to the caller.
  watch(locale, getVideoEncoder)

  /** What the teacher should know about the current layout. */
  const tips = computed(() => {
    const name = state.live.currSlide?.name
    if (name === LiveCanvasLayout.USER_OVERLAY) return t('live.SettingCanvasTip')
    return name === LiveCanvasLayout.CUSTOM && state.isWin7 ? t('live.SettingCanvasWin7Tip') : ''
  })

  // A name other than these two leaves the limit as it is.
  function applyShapeLimit(name: string): void {
    if (name === LiveCanvasLayout.USER_OVERLAY) dispatch('live/setShapeLimit', CanvasLimit.NOTOPERATE)
    else if (name === LiveCanvasLayout.CUSTOM) dispatch('live/setShapeLimit', CanvasLimit.NONE)
  }

  /** In a lesson the logo travels along. */
  function withLogo(target: LiveLayout): LiveLayout {
    // Read from the current layout, so this has to run before the target becomes current.
    const logo = currentLayout()?.shapes.find(shape => shape.isLogo)
    if (!host.isLesson || !logo || target.shapes.some(shape => shape.isLogo)) return target
    return { ...target, shapes: [...target.shapes, logo] }
  }

  async function switchLayout(name: string): Promise<void> {
    await templateLoaded()
    const { slides, currSlide } = state.live
    // An unknown name falls back to the first layout.
    const found = slides.find(layout => layout.name === name) ?? slides[0]
    if (!name || !found || !currSlide || found.name === currSlide.name) return

    // Read before the switch: the host stores the settings in force under the current layout's name.
    const setting = liveSettingTable.getLiveSetting(liveUid(), found.name)
    // Must precede the change of layout, while the pictures on the output still belong to the
    // current one.
    pictures.clearWatermark()
    const target = withLogo(cloneFnJSON(found))
    dispatch('live/setCurrSlide', target)
    applyShapeLimit(target.name)
    // Not awaited: downloads must not hold up the devices.
    void pictures.initVideoWatermark(target, host.isLesson)
    if (target.background?.type === 'image') void pictures.setLiveBackground(target.background, target)

    const deviceConfig = (await setting)?.deviceConfig
    await host.devicesStarted?.()
    // Another switch may have finished during the waits. Its layout must not get this one's
    // devices.
    if (state.live.currSlide?.name !== target.name) return
    if (deviceConfig && restoreSources(deviceConfig)) after(300, previewAgain)
    const { screen, camera } = state.live.varizadaConfig
    // The host answers this commit with the placeholder picture.
    if (!screen.enable && !camera.enable) dispatch('live/setVarizadaConfig', { screen, camera })
    pictures.restartLayerTimer(1000)
    bridge.send('send-msg-live-to-avatar', { op: 'UpdateLiveLayout', data: { layout: target.name } })
    await placeFloatingCamera(target, host.isLesson)
  }

  // Looks the layout up when the timer fires, as it may have changed since.
  function previewAgain(): void {
    const layout = currentLayout()
    if (layout) host.changePreview(layout)
  }

  return {
    tips,
    getLiveLayoutTpl,
    initAllLayout,
    getVideoEncoder,
    saveLiveConfig,
    applyShapeLimit,
    correctionLayoutData,
    correctionCustomLayoutData: (layout: LiveLayout) =>
      correctionCustomLayoutData(layout, state.live.varizadaConfig.screen.enable),
    // Failures are logged here, so callers may ignore the promise.
    handleChangeLayout: (name: string) =>
      switchLayout(name).catch(error => console.error('handleChangeLayout:', error)),
  }
}
