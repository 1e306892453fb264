/** Nobody speaks. */
export function meter(): void {}
