import { useToast } from '@/renderer/ui/use-toast'
import { useStore } from '@/store'
import { watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'

/** What panels ask the lesson page for by the store: to say something, or to show a page over the lesson. */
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
  // What covers the lesson makes room for a page that opens.
  watch(
    () => route.name,
    name => {
      if (name === 'teacher') return
      if (state.QRFullScreen) dispatch('setQRFullScreen', false)
      if (state.menuVisible) dispatch('setMenuVisible', false)
      if (state.visibleRollcall) dispatch('setVisibleRollcall', false)
    },
  )
}
