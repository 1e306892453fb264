/**
 * Points as whole hundredths, truncated toward zero. The product is rounded first, because in floating point
 * 0.29 × 100 is just under 29.
 */
export const hundredths = (points: number): number => Math.trunc(Number((points * 100).toFixed(6)))
