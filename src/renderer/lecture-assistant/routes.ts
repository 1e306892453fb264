/*
 * Lists the companion's routes. The child's path starts with a slash, so it stands alone in the
 * address but still renders inside the parent page.
 */
import type { RouteRecordRaw } from 'vue-router'

export const companionRouteTable: RouteRecordRaw[] = [
  { path: '/', redirect: '/lecture-assistant' },
  {
    path: '/lecture-assistant',
    name: 'lecture-assistant',
    component: () => import('./lecture-assistant.vue'),
    children: [
      {
        path: '/command-center',
        name: 'command-center',
        component: () => import('@/renderer/features/chat/command-center.vue'),
      },
    ],
  },
]
