/** CJK characters and punctuation count as two letters. */
const wide = /[\u2e80-\u9fff]/

/**
 * Truncates a name to the width of 30 Chinese characters. The character that crosses the limit stays, unless
 * `strict` is set.
 */
export function limitName(name: string, strict = false): string {
  let kept = ''
  let width = 0
  for (const sign of name) {
    width += wide.test(sign) ? 2 : sign.length
    if (width > 60) return strict ? kept : kept + sign
    kept += sign
  }
  return kept
}
