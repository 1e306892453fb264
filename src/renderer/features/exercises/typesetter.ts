import { loadScript } from '@/renderer/common/common-utils'
import { libraryUrl } from '@/renderer/common/library-url'

/** The part of MathJax that we use. */
export interface Typesetter {
  /** Replaces the formulas in these elements. */
  typesetPromise(elements?: Element[]): Promise<void>
  /** Forgets the formulas of elements that are about to change or go. */
  typesetClear(elements?: Element[]): void
}

/** Blocks of MathJax's configuration, such as `tex` with its delimiters. */
type Configuration = Record<string, object>

let loading: Promise<Typesetter> | undefined

/** Loads the typesetter. A page has only one: the first call decides on its configuration. */
export const loadTypesetter = (configuration: Configuration): Promise<Typesetter> =>
  (loading ??= load(configuration).catch(error => {
    loading = undefined
    throw error
  }))

async function load(configuration: Configuration): Promise<Typesetter> {
  const page = window as unknown as { MathJax: Typesetter & { startup: { promise: Promise<void> } } }
  const start = {
    ...configuration,
    // A relative link in a formula would lead the window to another of our pages.
    options: { safeOptions: { allow: { URLs: 'none' } } },
    loader: {
      // `ui/safe` drops script addresses from formulas.
      load: ['input/tex', 'ui/safe', 'output/chtml'],
      // Otherwise fonts are asked of a CDN.
      paths: { mathjax: libraryUrl('mathjax'), fonts: libraryUrl('@mathjax') },
    },
    startup: { typeset: false },
  }
  Object.assign(page, { MathJax: start })
  await loadScript(libraryUrl('mathjax/startup.js'))
  await page.MathJax.startup.promise
  return page.MathJax
}
