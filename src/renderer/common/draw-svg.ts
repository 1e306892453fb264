/** Draws an SVG on white, because JPEG would turn what is transparent black. */
export async function drawSvg(markup: string, width: number, height: number): Promise<ImageBitmap> {
  const image = new Image()
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(markup)}`
  await image.decode()
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  context.fillStyle = 'white'
  context.fillRect(0, 0, width, height)
  context.drawImage(image, 0, 0)
  return canvas.transferToImageBitmap()
}
