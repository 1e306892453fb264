import type { DeckParagraph } from '@/shared/records/collection'

/** A numbered list has no entry: its style decides. */
const paragraphBulletTypes: Record<string, string> = {
  ppBulletMixed: 'none',
  ppBulletNone: 'none',
  ppBulletUnnumbered: 'disc',
  ppBulletPicture: 'disc',
}

/** Each marker with its styles, whose names go on after "ppBullet". */
const stylesByMarker = {
  'lower-alpha': 'AlphaLCParenBoth AlphaLCParenRight AlphaLCPeriod ThaiAlphaParenBoth ThaiAlphaParenRight',
  'upper-alpha': 'AlphaUCParenBoth AlphaUCParenRight AlphaUCPeriod ThaiAlphaPeriod',
  decimal:
    'ArabicAbjadDash ArabicAlphaDash ArabicDBPeriod ArabicDBPlain ArabicParenBoth ArabicParenRight ArabicPeriod ' +
    'ArabicPlain CircleNumDBPlain CircleNumWDBlackPlain CircleNumWDWhitePlain HebrewAlphaDash HindiAlphaPeriod ' +
    'HindiNumPeriod KanjiKoreanPeriod KanjiKoreanPlain ThaiNumParenBoth ThaiNumParenRight ThaiNumPeriod',
  'lower-roman': 'RomanLCParenBoth RomanLCParenRight RomanLCPeriod',
  'upper-roman': 'RomanUCParenBoth RomanUCParenRight RomanUCPeriod',
  'simp-chinese-formal': 'SimpChinPeriod SimpChinPlain',
  'trad-chinese-informal': 'TradChinPeriod TradChinPlain',
}

const paragraphBulletStyles = new Map(
  Object.entries(stylesByMarker).flatMap(([marker, styles]) =>
    styles.split(' ').map((style): [string, string] => [`ppBullet${style}`, marker]),
  ),
)

/** The paragraph's `list-style-type`. A paragraph that brings its own bullet gets no second one. */
export function listMarker({ Type = '', Style = '', BulletHtml }: DeckParagraph): string | undefined {
  if (BulletHtml || (!Type && !Style)) return undefined
  return paragraphBulletTypes[Type] ?? paragraphBulletStyles.get(Style) ?? 'none'
}
