/** The picture holds the slide's markup. */
export async function svgToJpeg(markup: string): Promise<Blob> {
  await new Promise(resolve => setTimeout(resolve, 100))
  return new Blob([markup], { type: 'image/jpeg' })
}
