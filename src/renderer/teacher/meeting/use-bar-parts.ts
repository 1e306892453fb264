/*
 * Provides four components under the names by which the bar's parts are known.
 * `defineAsyncComponent` puts off importing each one until it is first rendered.
 */
import { provideBarParts } from '@/renderer/features/actions-bar/bar-parts'
import { defineAsyncComponent } from 'vue'

/** The meeting's dialogs and panels, which the actions bar opens. */
export function useBarParts(): void {
  provideBarParts({
    'dialog-live-start': defineAsyncComponent(() => import('./dialog-live-start.vue')),
    'dialog-share-tips': defineAsyncComponent(() => import('./dialog-share-tips.vue')),
    'interactive-control': defineAsyncComponent(() => import('./interactive-control.vue')),
    setting: defineAsyncComponent(() => import('@/renderer/features/meeting/devices/device-dialog.vue')),
  })
}
