import { pinyin } from 'pinyin-pro'

/** Splits a Latin word as the command table writes it, "Vesko" as "ves ko". A Chinese syllable stays whole. */
const syllable = /[^aeiou]*[aeiou]+(?:[^aeiou]+$|[^aeiou](?=[^aeiou]))?|[^aeiou]+/g

/** Text as voice commands are compared: pinyin without tones, lower case, single spaces, no punctuation. */
export function toPinyin(text: string): string {
  return pinyin(text.replace(/\p{P}/gu, ''), { toneType: 'none', nonZh: 'consecutive' })
    .toLowerCase()
    .split(/\s+/)
    .flatMap(word => word.match(syllable) ?? [])
    .join(' ')
}
