import type { RouteRecordRaw } from 'vue-router'

/** Everything that pages share, at a glance: icons, dialogs, toasts, title bars, controls. Not in the product. */
export const galleryRoutes: RouteRecordRaw[] = import.meta.env.VITE_DEVELOPER
  ? [{ path: '/gallery', name: 'gallery', component: () => import('./gallery.vue') }]
  : []
