/**
 * The texts of every page. `zh-cn` and `en` hold one file for each namespace, with the same keys; a text may
 * hold placeholders in braces, every other character stands for itself.
 */
import { useStore } from '@/store'
import { computed, shallowRef, watch, type App } from 'vue'
import type { Family, MarkupKey, PlainKey } from './keys'
import chinese from './zh-cn'

export type { MarkupKey, PlainKey }
export type Locale = 'zh_CN' | 'en'

type Dictionary = Record<string, Record<string, string>>
type Value = string | number
/** What fills a text's placeholders: by name, or in order for `{0}` and `{1}`. */
type Values = Record<string, Value> | readonly Value[]

declare const checked: unique symbol
/** Text that may be shown as markup, because every value in it was escaped. */
export type Markup = string & { readonly [checked]: true }

const dictionaries: { zh_CN: Dictionary; en?: Dictionary } = { zh_CN: chinese }
const shown = shallowRef<{ locale: Locale; dictionary: Dictionary }>({ locale: 'zh_CN', dictionary: chinese })
let wanted: Locale = 'zh_CN'

/**
 * English is loaded when it is first wanted. Until it is there, which takes a blink, Chinese stays; later
 * changes happen at once.
 */
async function show(locale: Locale): Promise<void> {
  wanted = locale
  const dictionary = (dictionaries[locale] ??= (await import('./en')).default)
  if (wanted !== locale) return
  shown.value = { locale, dictionary }
  // Screen readers pronounce by it, and fonts choose the Chinese form of a character.
  document.documentElement.lang = locale === 'en' ? 'en' : 'zh-CN'
}

function read(path: string, values: Values = {}): string {
  const point = path.indexOf('.')
  const text = shown.value.dictionary[path.slice(0, point)]?.[path.slice(point + 1)]
  if (typeof text !== 'string') return ''
  const valueOf = (_: string, name: string) => String((values as Record<string, Value>)[name] ?? '')
  return text.replace(/\{(\w+)\}/g, valueOf)
}

const escaped = (value: Value) => String(value).replace(/[&<>"'\s]/g, sign => `&#${sign.charCodeAt(0)};`)

export const i18n = {
  /** The text of a key, its placeholders filled. */
  t: (key: PlainKey, values?: Values): string => read(key, values),

  /** A text that holds markup, for `v-html`. Values are escaped: a name can't bring tags along. */
  tMarkup(key: MarkupKey, values: Record<string, Value> = {}): Markup {
    const safe = Object.entries(values).map(([name, value]) => [name, escaped(value)])
    return read(key, Object.fromEntries(safe)) as Markup
  },

  /** The text for a value known only at run time, such as a reply code; empty when there is none. */
  tFamily: (family: Family, key: Value, values?: Values): string => read(`${family}.${key}`, values),

  /** The language shown. Written, it changes every text of the page. */
  locale: computed<Locale>({ get: () => shown.value.locale, set: locale => void show(locale) }),
}

export const useI18n = () => i18n

/** The one rule for what a language setting means. */
export const localeOf = (lang: string | undefined): Locale => (lang === 'en' ? 'en' : 'zh_CN')

declare global {
  interface Window {
    /** The page's texts, for code below this folder, such as usage tracking. */
    i18n?: typeof i18n
  }
}

/**
 * Shows the page in the language of the user's settings. Wait for it after the store is connected and before
 * the page is mounted: then the first picture is in the right language. A window that shall keep the language
 * it opened in does not `follow` later changes.
 */
export async function installI18n(app: App, { follow = true } = {}): Promise<void> {
  window.i18n = i18n
  const { state } = useStore()
  const applyLanguage = () => show(localeOf(state.normalSet.lang))
  if (follow) app.onUnmount(watch(() => state.normalSet.lang, applyLanguage))
  await applyLanguage()
}
