/** The largest scale at which a slide fits into an area. 0 while a size is unknown. */
export function fitScale(
  slide: { width?: number; height?: number },
  area: { width?: number; height?: number },
): number {
  if (!slide.width || !slide.height) return 0
  return Math.min((area.width ?? 0) / slide.width, (area.height ?? 0) / slide.height)
}
