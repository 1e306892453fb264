/// <reference types="vite/client" />
/** The client's pages. Each window runs its own; one that has no code stays empty. */
const pages = import.meta.glob('/*/main.ts')
const [, name] = /([^/]+)\/index\.html$/.exec(window.location.pathname)!
await pages[`/${name}/main.ts`]?.()

export {}
