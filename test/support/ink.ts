import type { Locator, Page } from 'playwright-core'

type Position = readonly [x: number, y: number]

/** Drags the page's mouse along a straight line. */
export async function drawLine({ mouse }: Page, from: Position, to: Position, steps = 8): Promise<void> {
  await mouse.move(...from)
  await mouse.down()
  await mouse.move(...to, { steps })
  await mouse.up()
}

/** The colour of a canvas at each position, in its own pixels: "#rrggbb", or "" where it is mostly transparent. */
export const inkAt = (canvas: Locator, ...positions: Position[]): Promise<string[]> =>
  canvas.evaluate(
    (canvas: HTMLCanvasElement, positions) =>
      positions.map(([x, y]) => {
        const [red, green, blue, alpha] = canvas.getContext('2d')!.getImageData(x, y, 1, 1).data
        return alpha! < 128 ? '' : `#${((red! << 16) | (green! << 8) | blue!).toString(16).padStart(6, '0')}`
      }),
    positions,
  )

/** Like `inkAt`, for a picture on the service's storage. */
export async function inkInPicture(page: Page, url: string, ...positions: Position[]): Promise<string[]> {
  await page.evaluate(async url => {
    const image = Object.assign(new Image(), { crossOrigin: 'anonymous', src: url })
    await image.decode()
    const canvas = Object.assign(document.createElement('canvas'), { id: 'examined', hidden: true })
    Object.assign(canvas, { width: image.width, height: image.height })
    canvas.getContext('2d')!.drawImage(image, 0, 0)
    document.querySelector('#examined')?.remove()
    document.body.append(canvas)
  }, url)
  return inkAt(page.locator('#examined'), ...positions)
}
