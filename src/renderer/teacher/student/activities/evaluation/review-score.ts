/** Brings a typed score into the range from 0 to the full score, with at most one decimal. */
export function correctedScore(text: string, fullScore: number): string {
  const isTypingDecimal = text.indexOf('.') === text.length - 1
  if (isTypingDecimal) return text
  const value = Number(text)
  if (value < 0) return '0'
  const rounded = text.includes('.') ? (Math.round(value * 10) / 10).toFixed(1) : text
  return Math.max(value, Number(rounded)) > fullScore ? String(fullScore) : rounded
}
