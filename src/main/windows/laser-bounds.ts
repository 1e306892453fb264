import type { LaserSize } from '@/shared/channels/screen-tools'
import type { Rectangle } from '@/shell'

const button = { width: 84, height: 44 }
const menu = { width: 180, height: 264 }
const margin = 30

/**
 * The bounds of the pointer tools' window within `area`. `moved` is its current place if it has moved since it last
 * covered the display: the menu then unfolds from there, but never past the area's top or left edge.
 */
export function laserBounds({ isSmall, showMenu }: LaserSize, area: Rectangle, moved?: Rectangle): Rectangle {
  if (!isSmall && !showMenu) return area
  const size = isSmall ? button : menu
  if (isSmall || !moved) {
    return {
      x: area.x + area.width - size.width - margin,
      y: area.y + area.height - size.height - margin,
      ...size,
    }
  }
  const x = moved.width < menu.width ? moved.x - (menu.width - button.width) : moved.x
  const y = moved.height < menu.height ? moved.y - (menu.height - button.height) : moved.y
  return { x: Math.max(x, area.x), y: Math.max(y, area.y), ...menu }
}
