import { randomUUID } from 'node:crypto'
import { convertStringToUnicode } from '../script-text'

/**
 * JSON text in which some texts consist of "\u" escapes alone, for macros that cannot read other characters there.
 * `isEscaped` gets each text's key, and for the items of a list the list's key.
 */
function escapedJson(record: unknown, isEscaped: (key: string) => boolean): string {
  const mark = randomUUID()
  const texts: string[] = []
  const hide = (value: unknown) => (typeof value === 'string' ? `${mark}${texts.push(value) - 1};` : value)
  const text = JSON.stringify(record, (key, value: unknown) => {
    if (!isEscaped(key)) return value
    return Array.isArray(value) ? value.map(hide) : hide(value)
  })
  return text.replace(new RegExp(`${mark}(\\d+);`, 'g'), (_, n: string) =>
    convertStringToUnicode(texts[Number(n)]),
  )
}

/** Both take and return JSON text. */
export const escapedUser = (text: string): string => escapedJson(JSON.parse(text), key => key === 'name')
/** The blanks, with their answers, are JSON text themselves. */
export const escapedProblem = (text: string): string =>
  escapedJson(JSON.parse(text), key => /^(remark|blanks)$/i.test(key))
