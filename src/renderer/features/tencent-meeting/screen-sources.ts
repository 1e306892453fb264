import { bridge } from '@/renderer/common/bridge'
import type { ScreenSource } from '@/shared/records/meeting'
import { shallowRef } from 'vue'

/** The screens that the picker offers. Set them, then open the route "screen-source". */
export const sources = shallowRef<ScreenSource[]>([])

/** Returns an empty list if the screens can't be listed. */
export async function getScreenSources(): Promise<ScreenSource[]> {
  try {
    const screens = await bridge.invoke('DESKTOP_CAPTURER_GET_SOURCES', {
      types: ['screen'],
      thumbnailSize: { width: 320, height: 180 },
    })
    return screens.map(({ id, name, thumbnail, display_id }) => ({
      id,
      name,
      image: thumbnail,
      displayId: display_id,
    }))
  } catch (error) {
    console.error('[getScreenSources] exception:%s', error)
    return []
  }
}
