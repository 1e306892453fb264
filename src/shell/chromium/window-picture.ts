import type { Rectangle } from 'electron'
import type { Composite, CursorImage, Fixes, PointerPlace } from 'x11'
import { answer, type Desktop } from './desktop'
import type { Pixels } from './native-image'

/**
 * The content of a window, whatever covers it on the screen, with the pointer if that is on it. Undefined while it is
 * minimised or on another workspace, and without a compositor. Rejects if the window has been closed.
 */
export async function windowPicture(desktop: Desktop, wid: number): Promise<Pixels | undefined> {
  const { client, root } = desktop
  const [bounds, frame, composite] = await Promise.all([
    desktop.boundsOf(wid),
    frameOf(desktop, wid),
    answer<Composite>(reply => client.require('composite', reply)),
  ])
  const place = await answer<{ destX: number; destY: number }>(reply =>
    client.TranslateCoordinates(wid, frame, 0, 0, reply),
  )
  // Videos have one colour for two pixels.
  const [width, height] = [bounds.width & ~1, bounds.height & ~1]
  const pixmap = client.AllocID()
  composite.NameWindowPixmap(frame, pixmap)
  const [image, pointer] = await Promise.all([
    answer<{ data: Buffer }>(reply =>
      client.GetImage(2 /* ZPixmap */, pixmap, place.destX, place.destY, width, height, 0xffffff, reply),
    ).catch(() => undefined),
    answer<PointerPlace>(reply => client.QueryPointer(root, reply)),
  ])
  client.FreePixmap(pixmap)
  client.ReleaseID(pixmap)
  if (!image) return undefined
  const picture = { data: image.data, width, height }
  if (pointer.child === frame) await drawPointer(desktop, picture, bounds)
  return picture
}

/** The window manager's frame around a window, or the window itself. */
async function frameOf(desktop: Desktop, wid: number): Promise<number> {
  const { parent } = await answer<{ parent: number }>(reply => desktop.client.QueryTree(wid, reply))
  return parent === desktop.root ? wid : frameOf(desktop, parent)
}

/** Draws it on the picture of this part of the screen. */
export async function drawPointer({ client }: Desktop, picture: Pixels, area: Rectangle): Promise<void> {
  const fixes = await answer<Fixes>(reply => client.require('fixes', reply))
  const cursor = await answer<CursorImage>(reply => fixes.GetCursorImage(reply))
  const [left, top] = [cursor.x - cursor.xhot - area.x, cursor.y - cursor.yhot - area.y]
  for (let line = Math.max(-top, 0); line < Math.min(cursor.height, picture.height - top); line++) {
    for (let column = Math.max(-left, 0); column < Math.min(cursor.width, picture.width - left); column++) {
      const from = 4 * (line * cursor.width + column)
      const to = 4 * ((top + line) * picture.width + left + column)
      const uncovered = 1 - cursor.cursorImage[from + 3]! / 255
      // The pointer's colours are multiplied with its alpha already.
      for (let color = 0; color < 3; color++)
        picture.data[to + color] = cursor.cursorImage[from + color]! + picture.data[to + color]! * uncovered
    }
  }
}
