/** The library that draws elements as pictures. Each takes its time, and holds the element's text. */
export const snapdom = {
  async toBlob(element: HTMLElement, { type }: { type: string }): Promise<Blob> {
    await new Promise(resolve => setTimeout(resolve, 300))
    return new Blob([element.textContent ?? ''], { type: `image/${type}` })
  },
  toCanvas: async (): Promise<HTMLCanvasElement> => document.createElement('canvas'),
}
