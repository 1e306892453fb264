/** What the pointer tools' overlay shares with the buttons that open it. */
import { bridge } from '@/renderer/common/bridge'
import type { PlainKey } from '@/renderer/ui/i18n'
import type { GlyphName } from '@/renderer/ui/icons'
import type { LaserToolTypes } from '@/shared/constants'
import { useStore } from '@/store'
import { computed } from 'vue'

/** In the order of the overlay's menu. `letter` is pressed with Ctrl. */
export const pointerTools: Record<LaserToolTypes, { icon: GlyphName; label: PlainKey; letter: string }> = {
  magnifier: { icon: 'icon40-fangda', label: 'teacher.magnifier', letter: 'L' },
  laser: { icon: 'iconJjiguangbi', label: 'teacher.laser', letter: 'E' },
  spotlight: { icon: 'iconJjuguangdeng', label: 'teacher.spotlight', letter: 'J' },
}

type ScreenPoint = Pick<MouseEvent, 'screenX' | 'screenY'>
const storageKey = 'laserEvent'

/** The click that switched a tool on, at which the tool starts. Local storage carries it between the windows. */
export const laserEvent = {
  write({ screenX, screenY }: ScreenPoint): void {
    try {
      localStorage.setItem(storageKey, JSON.stringify({ screenX, screenY }))
    } catch (error) {
      console.error('[laserEvent] exception:%s', error)
    }
  },
  read(): ScreenPoint | undefined {
    try {
      const { screenX, screenY } = JSON.parse(localStorage.getItem(storageKey) ?? '{}') as ScreenPoint
      return Number.isFinite(screenX + screenY) ? { screenX, screenY } : undefined
    } catch (error) {
      console.error('[laserEvent] exception:%s', error)
      return undefined
    }
  },
  remove: () => localStorage.removeItem(storageKey),
}

/** The tool that was used last. */
export function useActiveTool() {
  const { state } = useStore()
  return computed(() => pointerTools[state.laster.activeTool] ?? pointerTools.spotlight)
}

/** Turns the tool off and leaves the overlay's button. */
export function useToolFolding() {
  const { dispatch } = useStore()
  return () => {
    dispatch('setLaster', { enable: false })
    bridge.send('toggle-laser', { isSmall: true })
  }
}

export function useLaserOpener() {
  const { state, dispatch } = useStore()

  function handleEnableLaser(click: MouseEvent): void {
    laserEvent.write(click)
    bridge.send('open-laser')
    dispatch('setLaster', { visible: true, enable: true, activeTool: state.laster.activeTool })
  }

  return { tool: useActiveTool(), handleEnableLaser }
}
