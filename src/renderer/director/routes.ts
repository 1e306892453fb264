import { createRouter, createWebHashHistory, type RouteRecordRaw } from 'vue-router'

/** `:id` is the scheme's `liveCasterId`. Each page brings its own libraries, so the index stays light. */
const routes: RouteRecordRaw[] = [
  { path: '/', name: 'index', component: () => import('./index/index.vue') },

  // The query `tid` names the template of a scheme that was just created.
  { path: '/edit/:id', name: 'edit', component: () => import('./editor/director-editor.vue') },

  // The lesson window. The query `id` is the lesson's.
  { path: '/lesson/:id', name: 'lesson', component: () => import('./lesson/director-lesson.vue') },

  // The query `lessonId` names the lesson on air.
  { path: '/station/:id', name: 'station', component: () => import('./station/director-station.vue') },
]

export const router = createRouter({
  history: createWebHashHistory(),
  routes,
  scrollBehavior: (_to, _from, savedPosition) => savedPosition ?? { left: 0, top: 0 },
})
