import { foldMeeting } from '@/renderer/features/meeting/layouts/layout-choice'
import { useToast } from '@/renderer/ui/use-toast'
import { useStore } from '@/store'
import { onScopeDispose, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'

/** Carries out what panels request through the store: a toast, or a page over the lesson. */
export function usePageRequests(): void {
  const { state, dispatch } = useStore()
  const router = useRouter()
  const route = useRoute()
  const toast = useToast()
  watch(
    () => state.message,
    message => message && toast({ message, type: 'success', duration: 2000 }),
  )
  watch(
    () => state.routerInfo,
    wanted => wanted && void router.push(wanted),
  )
  // A meeting that fills the window would hide them.
  watch([() => route.name, () => state.visibleRollcall], ([name, visibleRollcall]) => {
    if (name !== 'teacher' || visibleRollcall) foldMeeting()
  })
  // Overlays close when a page opens.
  watch(
    () => route.name,
    name => {
      if (name === 'teacher') return
      if (state.menuVisible) dispatch('setMenuVisible', false)
      if (state.visibleRollcall) dispatch('setVisibleRollcall', false)
    },
  )
  // The QR code also for a page that is open below it and gets other content.
  onScopeDispose(
    router.afterEach(({ name }) => {
      if (name !== 'teacher' && state.QRFullScreen) dispatch('setQRFullScreen', false)
    }),
  )
}
