/*
 * Starts the director's page: log, store, service client, translations and router are ready before
 * the app is mounted. The order matters, since the service client is handed the connected store.
 * Error reporting comes last.
 */
import { bridge } from '@/renderer/common/bridge'
import { setupRendererLog } from '@/renderer/common/renderer-log'
import { startServiceClient } from '@/renderer/common/start-service-client'
import { readSystemVersion } from '@/renderer/common/track-reporter'
import { ui } from '@/renderer/ui'
import { installI18n } from '@/renderer/ui/i18n'
import '@/renderer/ui/styles/director.scss'
import { deployment } from '@/shared/deployment'
import { connectStore } from '@/store'
import { createApp } from 'vue'
import Director from './director.vue'
import { router } from './routes'

setupRendererLog()
setTimeout(() => void readSystemVersion(), 3000)

const app = createApp(Director)
const store = await connectStore(bridge)
startServiceClient(store)
await installI18n(app, { follow: false })
app.use(ui).use(router)
// The spinner stays until the first page has loaded.
await router.isReady()
app.mount('#app')
// The journeys and the bench wait for this flag.
performance.mark('page-usable')

// Imported on demand, so that a deployment without this setting never loads the module.
if (deployment.crashReports.dsn) {
  const { reportPageErrors } = await import('@/renderer/common/page-errors')
  reportPageErrors(app, store)
}
