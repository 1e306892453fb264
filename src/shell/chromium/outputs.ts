import type { Rectangle } from 'electron'
import type { RandR, XClient } from 'x11'
import { answer } from './desktop'

/** A monitor or projector that shows something. Its id stays when others come and go. */
export interface Output {
  id: number
  bounds: Rectangle
}

/** The primary one first. Those that show the same count as one. Empty if the X server doesn't tell. */
export async function listOutputs(client: XClient, root: number): Promise<Output[]> {
  const randr = await answer<RandR>(reply => client.require('randr', reply)).catch(() => undefined)
  if (!randr) return []
  const [{ crtcs }, primary] = await Promise.all([
    answer<{ crtcs: number[] }>(reply => randr.GetScreenResourcesCurrent(root, reply)),
    answer<number>(reply => randr.GetOutputPrimary(root, reply)),
  ])
  const areas = await Promise.all(
    crtcs.map(crtc => answer<Rectangle & { output: number[] }>(reply => randr.GetCrtcInfo(crtc, 0, reply))),
  )
  return areas
    .flatMap(({ x, y, width, height, output: [id] }) => (id ? [{ id, bounds: { x, y, width, height } }] : []))
    .toSorted((a, b) => Number(b.id === primary) - Number(a.id === primary))
    .filter(({ bounds: { x, y } }, index, all) => {
      return all.findIndex(({ bounds }) => bounds.x === x && bounds.y === y) === index
    })
}
