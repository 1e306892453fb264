import { bridge } from '@/renderer/common/bridge'
import { setupRendererLog } from '@/renderer/common/renderer-log'
import { startServiceClient } from '@/renderer/common/start-service-client'
import { trackPageViews } from '@/renderer/common/track-reporter'
import { ui } from '@/renderer/ui'
import { installI18n } from '@/renderer/ui/i18n'
import '@/renderer/ui/styles/root.css'
import '@/renderer/ui/styles/lesson.scss'
import '@/renderer/ui/styles/no-selection.css'
import { connectStore } from '@/store'
import { createApp } from 'vue'
import { createRouter, createWebHashHistory } from 'vue-router'
import Exerciselib from './exerciselib.vue'

setupRendererLog()

const router = createRouter({
  history: createWebHashHistory(),
  routes: [
    {
      path: '/exerciselib',
      name: 'exerciselib',
      component: () => import('@/renderer/features/exercises/exercise-library.vue'),
    },
    { path: '/nonsupport', name: 'nonsupport', component: () => import('@/renderer/ui/nonsupport.vue') },
    { path: '/:unknown(.*)*', redirect: '/nonsupport' },
  ],
  scrollBehavior: (_to, _from, savedPosition) => savedPosition ?? { left: 0, top: 0 },
})
trackPageViews(router)

const app = createApp(Exerciselib)
startServiceClient(await connectStore(bridge))
await installI18n(app)
app.use(ui).use(router).mount('#app')
