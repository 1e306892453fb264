/*
 * Maps the page's addresses to views, each imported only when its route is visited. The children
 * of the chat have paths with a leading slash, so their addresses don't contain the chat's, yet
 * they render inside its view. The root leads to the chat, and an unknown address to the
 * nonsupport view.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: '/ai-assistant' },
  {
    path: '/ai-assistant',
    name: 'ai-assistant',
    component: () => import('./chat/assistant.vue'),
    // Shown over the chat.
    children: [
      { path: '/ai-protocol', name: 'ai-protocol', component: () => import('./ai-protocol.vue') },
      {
        path: '/bind-phone-number',
        name: 'bind-phone-number',
        component: () => import('./bind-phone-number.vue'),
      },
      {
        path: '/command-center',
        name: 'command-center',
        component: () => import('@/renderer/features/chat/command-center.vue'),
      },
    ],
  },
  {
    path: '/assistant-toolbar',
    name: 'assistant-toolbar',
    component: () => import('./toolbar/toolbar.vue'),
  },
  { path: '/nonsupport', name: 'nonsupport', component: () => import('@/renderer/ui/nonsupport.vue') },
  { path: '/:unknown(.*)*', redirect: '/nonsupport' },
]
