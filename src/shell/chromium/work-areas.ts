import type { Rectangle } from 'electron'
import { intersection, type Desktop } from './desktop'

type Properties = Pick<Desktop, 'root' | 'numbers' | 'boundsOf'>

/** On the monitors that show some of `bounds`, windows keep to `free`. */
interface Limit {
  bounds: Rectangle
  free: Rectangle
}

/**
 * What panels leave free of each monitor. `_NET_WORKAREA` is one rectangle for all monitors together, so it only counts
 * where neither the desktop, as GNOME does, nor the panels' own windows tell more.
 */
export async function workAreas(desktop: Properties, monitors: Rectangle[]): Promise<Rectangle[]> {
  const [areas, panels, [whole]] = await Promise.all([
    listAreas(desktop, '_GTK_WORKAREAS_D0'),
    listPanels(desktop),
    listAreas(desktop, '_NET_WORKAREA'), // of each workspace
  ])
  const limits = areas.length > 0 ? areas : panels.length > 0 ? panels : whole ? [whole] : []
  return monitors.map(monitor =>
    limits
      .filter(({ bounds }) => {
        const { width, height } = intersection(bounds, monitor)
        return width > 0 && height > 0
      })
      .reduce((area, { free }) => intersection(area, free), monitor),
  )
}

async function listAreas(
  desktop: Properties,
  property: '_GTK_WORKAREAS_D0' | '_NET_WORKAREA',
): Promise<Limit[]> {
  const numbers = await desktop.numbers(desktop.root, property)
  return Array.from({ length: numbers.length / 4 }, (_, index) => {
    const [x = 0, y = 0, width = 0, height = 0] = numbers.slice(index * 4)
    const area = { x, y, width, height }
    return { bounds: area, free: area }
  })
}

/** Their struts count from the edges of the whole desktop, also on a monitor that ends earlier. */
async function listPanels(desktop: Properties): Promise<Limit[]> {
  const [whole, wids] = await Promise.all([
    desktop.boundsOf(desktop.root),
    desktop.numbers(desktop.root, '_NET_CLIENT_LIST'),
  ])
  const panels = wids.map(async (wid): Promise<Limit[]> => {
    const struts = await Promise.all([
      desktop.numbers(wid, '_NET_WM_STRUT_PARTIAL'),
      desktop.numbers(wid, '_NET_WM_STRUT'), // by older panels alone
    ])
    const [left = 0, right = 0, top = 0, bottom = 0] = struts.flat()
    if (!left && !right && !top && !bottom) return []
    const free = {
      x: left,
      y: top,
      width: whole.width - left - right,
      height: whole.height - top - bottom,
    }
    return [{ bounds: await desktop.boundsOf(wid), free }]
  })
  const found = await Promise.allSettled(panels) // some close during the query
  return found.flatMap(result => (result.status === 'fulfilled' ? result.value : []))
}
