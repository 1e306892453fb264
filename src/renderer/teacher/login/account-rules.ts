export const isPhoneNumber = (text: string): boolean => /^1[3-9]\d{9}$/.test(text)

/** Alphanumeric groups joined by single separators; the last group has two to four characters. */
export const isEmailAddress = (text: string): boolean =>
  /^[a-z\d]+([-_.][a-z\d]+)*@([a-z\d]+[-.])+[a-z\d]{2,4}$/i.test(text)

export const isPassword = (text: string): boolean => text.length >= 6

export const isSmsCode = (text: string): boolean => text.length === 6
