/*
 * Maps the instruction window's paths to its two pages, each loaded only when its route is
 * visited.
 */
import type { RouteRecordRaw } from 'vue-router'

export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: '/instruction' },
  { path: '/instruction', name: 'instruction', component: () => import('./commands/instruction.vue') },
  {
    path: '/instruction-task',
    name: 'instruction-task',
    component: () => import('./tasks/instruction-task.vue'),
  },
]
