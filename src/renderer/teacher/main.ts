import { bridge } from '@/renderer/common/bridge'
import { setupRendererLog } from '@/renderer/common/renderer-log'
import { reportEscapeUse } from '@/renderer/common/report-escape-use'
import { startServiceClient } from '@/renderer/common/start-service-client'
import { ui } from '@/renderer/ui'
import { installI18n } from '@/renderer/ui/i18n'
import '@/renderer/ui/styles/teacher.scss'
import { deployment } from '@/shared/deployment'
import { connectStore } from '@/store'
import { createApp } from 'vue'
import { loadRouteLocation } from 'vue-router'
import { router } from './routes'
import Teacher from './teacher.vue'

declare global {
  interface Window {
    /** The topic hub, loaded after the page has started. */
    PubSub?: typeof import('pubsub-js')
  }
}

setupRendererLog()
reportEscapeUse()

// The page's code loads while the store connects. If that fails, the router tries again and reports it.
loadRouteLocation(router.resolve(location.hash.slice(1) || '/')).catch(() => {})

const app = createApp(Teacher)
const store = await connectStore(bridge)
startServiceClient(store)
await installI18n(app)

// The router misses a route that the main process sets before its first page is there. `hashchange` can come too late.
let latest: string | undefined
const onPopState = () => (latest = location.hash.slice(1))
window.addEventListener('popstate', onPopState)
app.use(ui).use(router).mount('#app')

await router.isReady()
window.removeEventListener('popstate', onPopState)
if (latest) await router.push(latest)
// The launcher, the journeys and the bench wait for this flag.
performance.mark('page-usable')

void import('pubsub-js').then(hub => (window.PubSub = hub.default))

// Deferred until the first page has loaded.
if (deployment.crashReports.dsn) {
  setTimeout(async () => {
    const { reportPageErrors } = await import('@/renderer/common/page-errors')
    reportPageErrors(app, store)
  }, 2000)
}
