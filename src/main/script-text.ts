/** Escapes text for AppleScript, where "\u" and four digits stand for a character. */
const escapeUnit = (unit: string) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`

export const convertStringToUnicode = (text?: string): string => (text ?? '').replace(/[^]/g, escapeUnit)

/** Only Chinese characters, so that the rest stays readable. */
export const chineseToUnicode = (text: string): string => text.replace(/[\u4e00-\u9fff]/g, escapeUnit)
