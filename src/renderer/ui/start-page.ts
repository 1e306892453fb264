/*
 * Boots a window's Vue page in a fixed order: the store is connected through the bridge, the
 * service client gets that store, and the translations are installed before the root is mounted.
 * Each `await` holds back what follows, so a rejection before `mount` leaves the page unmounted.
 * Error reporting comes last, after the first route is ready, and only if the deployment has a
 * `dsn`.
 */
import { bridge } from '@/renderer/common/bridge'
import { setupRendererLog } from '@/renderer/common/renderer-log'
import { reportEscapeUse } from '@/renderer/common/report-escape-use'
import { startServiceClient } from '@/renderer/common/start-service-client'
import { trackPageViews } from '@/renderer/common/track-reporter'
import { deployment } from '@/shared/deployment'
import { connectStore } from '@/store'
import { createApp, type Component } from 'vue'
import { createRouter, createWebHashHistory, type RouteRecordRaw } from 'vue-router'
import { ui } from '.'
import { installI18n } from './i18n'

/** Starts the page of a window with routes of its own. */
export async function startPage(root: Component, routes: RouteRecordRaw[]): Promise<void> {
  setupRendererLog()
  reportEscapeUse()
  const app = createApp(root)
  const store = await connectStore(bridge)
  startServiceClient(store)
  await installI18n(app)

  const router = createRouter({
    history: createWebHashHistory(),
    routes,
    scrollBehavior: (_to, _from, savedPosition) => savedPosition ?? { left: 0, top: 0 },
  })
  // Before `use(router)`, which starts the first navigation.
  trackPageViews(router)
  app.use(ui).use(router).mount('#app')
  await router.isReady()
  // The journeys wait for this flag.
  performance.mark('page-usable')

  if (!deployment.crashReports.dsn) return
  setTimeout(async () => {
    const { reportPageErrors } = await import('@/renderer/common/page-errors')
    reportPageErrors(app, store)
  }, 2000)
}
