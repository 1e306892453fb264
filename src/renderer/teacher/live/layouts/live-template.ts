// The teacher's layouts and quality as the service keeps them.
import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import { i18n } from '@/renderer/ui/i18n'
import { VideoDefinition } from '@/shared/constants'
import type { LiveTemplate } from '@/shared/endpoints/live-layouts'
import { useStore } from '@/store'
import type { LiveConfig } from '@/store/modules/live'
import { buildLayouts, cleanLayout, correctionLayoutData } from './layout-rules'
import { liveSettingTable } from './live-database'
import { liveUid, storeLayoutName } from './stored-layouts'

/** The service's `videoQuality` counts these from 1. */
const presets = [VideoDefinition.Smooth, VideoDefinition.HD, VideoDefinition.UltraHD]

export function getVideoEncoder(): void {
  const titled = presets.map(preset => ({ ...preset, title: i18n.t(`live.${preset.code}`) || preset.name }))
  useStore().dispatch('live/setDefinition', titled)
}

/** Builds the three layouts from the user's local edits, else the template, else the built-in ones. */
export async function initAllLayout(template?: LiveTemplate['layout']): Promise<void> {
  const { state, dispatch } = useStore()
  const rows = await liveSettingTable.listLiveSettings(liveUid())
  const layouts = buildLayouts({
    template,
    stored: rows.map(row => row.layout),
    displayAspect: screen.height / screen.width,
    isScreenOn: state.live.varizadaConfig.screen.enable,
  })
  dispatch('live/setSlides', layouts)
}

let loading: Promise<unknown> | undefined

/** Until the template has loaded, the store holds no layouts, or those of an earlier live or user. */
export const templateLoaded = () => loading

/** Loads and applies the template. Without one it builds the layouts all the same, and returns null. */
export function getLiveLayoutTpl(): Promise<LiveTemplate | null> {
  return (loading = loadTemplate())
}

async function loadTemplate(): Promise<LiveTemplate | null> {
  const { state, dispatch } = useStore()
  const before = state.live.varizadaConfig
  const reply = await callService('GET', API.teacher.get_live_layout)
  if (!reply.ok) console.error('getLiveLayoutTpl:', reply.message)
  const template = reply.data ?? null
  if (template) {
    const { videoAutoHidden = false, videoQuality = 1, background } = template
    const settings: Partial<LiveConfig> = {
      disablePlayback: videoAutoHidden,
      videoEncoder: (presets[videoQuality - 1] ?? VideoDefinition.Smooth).code,
      ...(background ? { backgroundImage: background } : {}),
    }
    // The teacher may have changed them during the request.
    for (const key of ['disablePlayback', 'videoEncoder', 'backgroundImage'] as const) {
      if (state.live.varizadaConfig[key] !== before[key]) delete settings[key]
    }
    dispatch('live/setVarizadaConfig', settings)
  }
  await initAllLayout(template?.layout).catch(error => {
    console.error('initAllLayout:', error)
    return initAllLayout()
  })
  return template
}

/** Sends the current layout, the quality and the options to the service. */
export async function saveLiveConfig(): Promise<CallResult<unknown>> {
  const { currSlide, varizadaConfig } = useStore().state.live
  const { videoEncoder, disablePlayback, backgroundImage } = varizadaConfig
  const body: LiveTemplate = {
    videoQuality: Math.max(1, presets.findIndex(({ code }) => code === videoEncoder) + 1),
    videoAutoHidden: disablePlayback,
    layout: {},
  }
  if (currSlide?.index) {
    body.layout = { [currSlide.index]: correctionLayoutData(cleanLayout(currSlide)) }
    body.recordMode = currSlide.index
  }
  if (backgroundImage) body.background = backgroundImage

  const reply = await callService('POST', API.teacher.get_live_layout, body)
  if (!reply.ok) {
    console.error('saveLiveConfig:', reply.message)
    return reply
  }
  console.log('画面设置保存成功')
  if (currSlide?.name) storeLayoutName(currSlide.name)
  return reply
}
