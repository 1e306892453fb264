interface Size {
  width?: number
  height?: number
}

/** The largest scale at which a slide fits into an area. 0 while a size is unknown. */
export function fitScale(slide: Size, area: Size): number {
  if (!slide.width || !slide.height) return 0
  return Math.min((area.width ?? 0) / slide.width, (area.height ?? 0) / slide.height)
}

/** The style of a box with the slide's proportions that is as large as the area allows. */
export function fitSize({ width = 960, height = 540 }: Size, area: Size) {
  const scale = fitScale({ width, height }, area)
  return { width: `${width * scale}px`, height: `${height * scale}px` }
}
