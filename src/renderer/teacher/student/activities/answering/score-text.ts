/** How often an open page reads its score again. The service tells nobody of a new one. */
export const scoreInterval = 10_000

/** A score in points, from hundredths. The mean of several peers' scores can have more decimals. */
export const scoreText = (score: number): string => (score > 0 ? (score / 100).toFixed(1) : '0')
