import type { MarkdownIt } from 'markdown-it'

/** Nothing stands before this place that a star could multiply or complete, as in "长*宽*高", "张*" and "build/*". */
const start = String.raw`(?<=^|[\s\p{Ps}\p{Pd}\p{Sm}·,:;，：；、。！？]|\*\/|\\\*)(?<!\|)`

const anyOf = (...kinds: string[]) => new RegExp(kinds.join('|'), 'iuy')
const opensItalics = anyOf(
  String.raw`${start}\*(?!\.)`,
  // Latin words amid Chinese ones.
  String.raw`(?<=\p{sc=Han})\*(?=[a-z]{2})`,
  // A sentence in quotes. Around a single word the stars are wildcards.
  String.raw`(?<=["“])\*(?=[^"” ]* [^"”]*\*["”])`,
)
const closesItalics = anyOf(
  String.raw`\*(?![\p{L}\p{N}\p{Ps}])`,
  String.raw`(?<=[a-z]{2}|[\p{Po}\p{Pd}”])\*(?!\w)`,
  // A single word may be part of another.
  String.raw`(?<=${start}\*[\p{L}\p{N}]+)\*(?!\d)`,
)
/** "x**2" and "138****5678", but not "c**a**t" and "**3**kg". */
const power = /(?<=[\w)\]])(?<!\*\*[\p{L}\p{N}]+)\*{2,}(?=\w)(?!\p{L}+\*\*)|(?<=\))\*\*(?=\()/uy
/** "0.85**，" and "**\/a". */
const opensNothing = /\*+[/\p{Pe},;:，；：、。]/uy
/** "*p<0.05，**p<0.01". */
const closesNothing = /(?<=[，；、])\*+(?:表示|p\s?[<＜])/iuy

/**
 * Emphasis as in Markdown, except that stars which may multiply, raise to a power or stand for other signs stay.
 * Underscores always do: they are gaps and names.
 */
export function emphasis(markdown: MarkdownIt): void {
  const State = markdown.inline.State
  markdown.inline.State = class extends State {
    override scanDelims(at: number, canSplitWord: boolean) {
      const found = super.scanDelims(at, canSplitWord)
      const { src } = this
      if (src[at] === '~') return found
      const isHere = (kind: RegExp) => {
        kind.lastIndex = at
        return kind.test(src)
      }
      if (src[at] === '_' || isHere(power)) return { ...found, can_open: false, can_close: false }
      const isBold = found.length > 1
      return {
        ...found,
        can_open: found.can_open && !isHere(opensNothing) && (isBold || isHere(opensItalics)),
        can_close:
          (found.can_close || src[at - 1] === ':') &&
          !isHere(closesNothing) &&
          (isBold || isHere(closesItalics)),
      }
    }
  }
}
