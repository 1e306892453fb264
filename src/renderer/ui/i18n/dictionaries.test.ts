// @vitest-environment jsdom
import { describe, expect, it } from 'vitest'
import english from './en'
import { markupKeys } from './keys'
import chinese from './zh-cn'

type Dictionary = Record<string, Record<string, string>>

/**
 * Flattens a dictionary to paths such as `common.cancel`, the form in which `t` takes its keys.
 */
const texts = (dictionary: Dictionary) =>
  Object.fromEntries(
    Object.entries(dictionary).flatMap(([namespace, texts]) =>
      Object.entries(texts).map(([key, text]) => [`${namespace}.${key}`, text]),
    ),
  )
const zh = texts(chinese)
const en = texts(english)
/**
 * Comparisons between the languages use the shared keys only, so a key that one of them lacks is
 * reported once, by the first test.
 */
const both = Object.keys(zh).filter(key => key in en)
/**
 * A tag needs a letter right after `<` or `</`, so a text like 'a < b' does not count as markup.
 */
const holdsMarkup = (text = '') => /<\/?[a-z]/i.test(text)

describe('both dictionaries', () => {
  it('hold the same keys, but for five that only one language has', () => {
    const missing = {
      'missing from en': Object.keys(zh).filter(key => !(key in en)),
      'missing from zh-cn': Object.keys(en).filter(key => !(key in zh)),
    }
    // `TextKey` keeps only keys that both languages have, so `t` does not accept these five. The
    // lists follow the order of the dictionaries.
    expect(missing).toEqual({
      'missing from en': ['common.avatar', 'common.search', 'index.regain'],
      'missing from zh-cn': ['common.slide', 'common.searchone'],
    })
  })

  it('have the same placeholders', () => {
    // Sorted, because languages may order them differently: `pens.date` gives '{day},{weekday}'
    // for both. A placeholder used twice counts twice.
    const placeholders = (text = '') => (text.match(/\{\w+\}/g) ?? []).sort().join()
    const different = both.filter(key => placeholders(zh[key]) !== placeholders(en[key]))
    expect(different).toEqual(['student.SHOW_FINISH', 'student.QUIZ_FINISH', 'student.danmustatus2'])
  })

  it('have markup only where pages expect it, and only harmless markup', () => {
    const marked = both.filter(key => holdsMarkup(zh[key]) || holdsMarkup(en[key]))
    // Works in both directions: a text that gains a tag must be listed in `markupKeys`, and one
    // that loses its last tag must leave it. The list is copied because `sort` changes an array in
    // place.
    expect(marked.sort()).toEqual([...markupKeys].sort())

    // Matched against an element's name and its attribute names in source order: `<span
    // class=wakeup>` reads 'span class'. A link must have exactly `href` and then `target`.
    const allowed = /^(br|div|span( (class|style|data-src))?( data-src)?|a href target)$/
    const page = new DOMParser()
    for (const text of marked.flatMap(key => [zh[key]!, en[key]!])) {
      for (const element of page.parseFromString(text, 'text/html').body.querySelectorAll('*')) {
        expect([element.localName, ...element.getAttributeNames()].join(' ')).toMatch(allowed)
      }
    }
  })

  it('leave no text empty but two English ones', () => {
    // Chinese paths come first, so a text left empty in Chinese would appear as an extra entry at
    // the front.
    const empty = [...Object.keys(zh).filter(key => !zh[key]), ...Object.keys(en).filter(key => !en[key])]
    expect(empty).toEqual(['index.scorecounttip', 'AI.Person'])
  })
})

it('English holds no Chinese but the agreement and the meeting SDK’s own words', () => {
  const mayBeChinese = /^(meeting\.-\d+|AI\.(GeneratedTip|InstructionsAI|WelcomeUse|AgreementClause\d))$/
  // `Han` covers the characters but not full-width punctuation, so the '：' in the English
  // `teacher.invitation` passes.
  const stray = Object.keys(en).filter(key => /\p{Script=Han}/u.test(en[key]!) && !mayBeChinese.test(key))
  expect(stray).toEqual([])
})
