/// <reference types="vite/client" />
/** The client's pages, and the service's that they embed. Each runs its own; one that has no code stays empty. */
const pages = import.meta.glob(['/*/main.ts', '../../../service/pages/{quiz,team,cloud-document}/main.ts'])
const [, name] = /([^/]+)\/(?:index\.html)?$/.exec(window.location.pathname)!
await Object.entries(pages).find(([path]) => path.endsWith(`/${name}/main.ts`))?.[1]()

export {}
