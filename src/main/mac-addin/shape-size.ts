import type { LibsShape } from '@/shared/records/addin'

interface Size {
  width: number
  height: number
}

const minimum = 1

/**
 * PowerPoint gives a line the size that it has without its weight, which can be zero. Returns the shape's box with room
 * for the exported picture. `measure` gives the picture's size in pixels.
 */
export async function checkShapeSize(shape: LibsShape, measure: () => Promise<Size>): Promise<LibsShape> {
  const box = { Top: shape.Top, Left: shape.Left, Width: shape.Width, Height: shape.Height }
  /** Resizes about the centre. */
  const setWidth = (width: number) => {
    box.Left -= (width - box.Width) / 2
    box.Width = width
  }
  const setHeight = (height: number) => {
    box.Top -= (height - box.Height) / 2
    box.Height = height
  }

  const weight = shape.Line ? Math.max(shape.Line.Weight ?? 0, 2) : 0
  let raised: 'width' | 'height' | undefined
  if (weight && box.Width < 3 * weight) {
    setWidth(3 * weight)
    raised = 'width'
  }
  if (weight && box.Height < 4 * weight) {
    setHeight(4 * weight)
    raised = 'height'
  }
  if (!raised && box.Width >= minimum && box.Height >= minimum) return shape

  const picture = await measure().catch((error: unknown) => {
    console.error('checkShapeSize:', error)
    return { width: 0, height: 0 }
  })
  if (picture.width > 0 && picture.height > 0) {
    if (raised !== 'height')
      setWidth(Math.max(minimum, raised ? (picture.width * box.Height) / picture.height : picture.width))
    if (raised !== 'width')
      setHeight(Math.max(minimum, raised ? (picture.height * box.Width) / picture.width : picture.height))
  }
  return { ...shape, ...box }
}
