/*
 * Handles lesson messages independently of the open route. Messages about new content bring the
 * window to the front if the add-in's show has quit, and a request to close the mask leaves the
 * child page after a short delay and is answered through the socket.
 */
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { leavePage } from '@/renderer/features/lesson/use-go-back'
import { AddinStatusMap } from '@/shared/constants'
import { useStore } from '@/store'
import { useRoute, useRouter } from 'vue-router'
import { comeToFront } from '../../common/addin/messages'
import { fullScreen } from '../waiting-room/use-qr-display'

/** The messages that apply to whichever page is on the class screen. */
export function useClassScreenMessages(): void {
  const { state, dispatch } = useStore()
  const { lessonId, onMessages, send } = useLessonSession()
  const { after } = useTimers()
  const router = useRouter()
  const route = useRoute()
  let cancelBack = () => {}

  function leavePageSoon(): void {
    // The name is fixed when the message arrives, so `leavePage` is told which page was meant even
    // if the route changes within the 500 ms. A newer message replaces a pending one.
    const { name } = route
    cancelBack()
    if (name !== 'teacher') cancelBack = after(500, () => leavePage(router, name))
  }

  /** The end of PowerPoint's show has minimised the window. */
  function showWindow(): void {
    if (state.addinStatus === AddinStatusMap.QUIT) comeToFront()
  }

  onMessages({
    deprive: showWindow,
    showpost: showWindow,
    showdanmu: showWindow,
    showwordcloud: showWindow,
    showsproblem: showWindow,
    showproblemremark: showWindow,
    postproblemresult: showWindow,
    postquizresult: showWindow,
    callwakeup: showWindow,
    tryzoomqrcode({ qrcode }) {
      if (qrcode === fullScreen) showWindow()
    },
    displayname: ({ hide }) => dispatch('setAnonymous', hide),
    closemask({ type, lessonid = lessonId.value }) {
      // Only the leaving is skipped for 'call'; the answer is sent for every type, with the
      // current lesson's id if the message names none.
      if (type !== 'call') leavePageSoon()
      send('closedmask', { type, lessonid })
    },
  })
}
