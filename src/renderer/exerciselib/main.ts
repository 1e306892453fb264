/*
 * Starts the exercise library's page with the shared styles. The library is loaded when
 * `/exerciselib` is visited, and a path that matches neither page is redirected to `/nonsupport`.
 */
import { startPage } from '@/renderer/ui/start-page'
import '@/renderer/ui/styles/root.css'
import '@/renderer/ui/styles/lesson.scss'
import '@/renderer/ui/styles/no-selection.css'
import Exerciselib from './exerciselib.vue'

await startPage(Exerciselib, [
  {
    path: '/exerciselib',
    name: 'exerciselib',
    component: () => import('@/renderer/features/exercises/exercise-library.vue'),
  },
  { path: '/nonsupport', name: 'nonsupport', component: () => import('@/renderer/ui/nonsupport.vue') },
  { path: '/:unknown(.*)*', redirect: '/nonsupport' },
])
