/**
 * Translations. `zh-cn` and `en` hold one file per namespace, with the same keys. Braces mark placeholders;
 * every other character is literal.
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

/** English is loaded on first use, and Chinese shows until then. Later switches are immediate. */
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

  /** A text with markup, for `v-html`. Values are escaped, so a name can't inject tags. */
  tMarkup(key: MarkupKey, values: Record<string, Value> = {}): Markup {
    const safe = Object.entries(values).map(([name, value]) => [name, escaped(value)])
    return read(key, Object.fromEntries(safe)) as Markup
  },

  /** The text for a value known only at run time, such as a reply code; empty when there is none. */
  tFamily: (family: Family, key: Value, values?: Values): string => read(`${family}.${key}`, values),

  /** The current language. Setting it updates every text on the page. */
  locale: computed<Locale>({ get: () => shown.value.locale, set: locale => void show(locale) }),
}

export const useI18n = () => i18n

/** Maps a language setting to a locale. */
export const localeOf = (lang: string | undefined): Locale => (lang === 'en' ? 'en' : 'zh_CN')

declare global {
  interface Window {
    /** The page's translations, for code that can't import this folder, such as usage tracking. */
    i18n?: typeof i18n
  }
}

/**
 * Applies the user's language. Await it after connecting the store and before mounting, so that the first
 * paint is in the right language. Without `follow`, the window keeps the language that it opened in.
 */
export async function installI18n(app: App, { follow = true } = {}): Promise<void> {
  window.i18n = i18n
  const { state } = useStore()
  const applyLanguage = () => show(localeOf(state.normalSet.lang))
  if (follow) app.onUnmount(watch(() => state.normalSet.lang, applyLanguage))
  await applyLanguage()
}
