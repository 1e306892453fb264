import type { ClientUnderTest } from './client'

/** An expression for `page.evaluate` that resolves to the page's own store. */
export const pageStore = `(async () => {
  const scripts = [...document.querySelectorAll('link[rel=modulepreload]')]
  const exported = (await Promise.all(scripts.map(link => import(link.href)))).flatMap(Object.values)
  return exported.find(value => typeof value === 'function' && /no store yet/.test(value))()
})()`

/** Dispatches in the main window's page, for mutations that are not shared. */
export const dispatchInPage = ({ page }: Pick<ClientUnderTest, 'page'>, type: string, payload: unknown) =>
  page.evaluate(`${pageStore}.then(store => store.dispatch(...${JSON.stringify([type, payload])}))`)

/** A field of a page's own state. */
export const stateInPage = ({ page }: Pick<ClientUnderTest, 'page'>, key: string) =>
  page.evaluate(`${pageStore}.then(({ state }) => JSON.parse(JSON.stringify(state.${key})))`)
