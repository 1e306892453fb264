import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: '/lecture-assistant' },
  {
    path: '/lecture-assistant',
    name: 'lecture-assistant',
    component: () => import('./lecture-assistant.vue'),
  },
]
