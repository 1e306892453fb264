/** Chinese, Japanese and Korean signs and their punctuation take the room of two letters. */
const wide = /[\u2e80-\u9fff]/

/** Cuts a name behind the sign that makes it wider than 30 Chinese ones. */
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
