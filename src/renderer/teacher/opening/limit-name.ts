/** CJK characters and punctuation count as two letters. */
const wide = /[\u2e80-\u9fff]/

/** Truncates a name after the character that takes it past the width of 30 Chinese characters. */
export function limitName(name: string): string {
  let kept = ''
  let width = 0
  for (const sign of name) {
    if (width > 60) break
    kept += sign
    width += wide.test(sign) ? 2 : sign.length
  }
  return kept
}
