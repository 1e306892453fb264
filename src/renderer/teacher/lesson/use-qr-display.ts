/*
 * Keeps the QR code size in the store and the size shown on the phones in step. A size change in
 * the store is announced while the lesson is running, and a zoom request arriving on the socket is
 * written to the store and echoed back. The full-screen flag feeds the size, so toggling it can
 * reach the first watcher as well.
 */
import type { LessonSocket } from '@/renderer/common/lesson/use-lesson-socket'
import { LessonAllStatus, QRCodeSize } from '@/shared/constants'
import type { OutgoingMessage } from '@/shared/lesson-messages'
import { useStore } from '@/store'
import { watch } from 'vue'
import { useLessonView } from './use-lesson-view'

const sizes: Partial<Record<number, QRCodeSize>> = {
  1: QRCodeSize.SMALL,
  2: QRCodeSize.BIG,
  101: QRCodeSize.SMALL,
  102: QRCodeSize.BIG,
}
const fullScreen = 99

/** How large the class sees the QR code. The teacher's phone can change it, and phones are told. */
export function useQrDisplay(socket: LessonSocket): void {
  const { state, dispatch } = useStore()
  const { visibleAddinStatus } = useLessonView()

  function announce(qrcode: OutgoingMessage<'qrcodezoomed'>['qrcode']): void {
    const lessonid = state.lesson?.lessonId
    if (lessonid) dispatch('setSocketMsg', { op: 'qrcodezoomed', lessonid, qrcode })
  }

  watch(
    () => state.qrcode,
    size => state.lessonStatus === LessonAllStatus.lessoning && announce(size),
  )
  watch(
    () => state.QRFullScreen,
    full => dispatch('setQRCode', full ? QRCodeSize.BIG : QRCodeSize.SMALL),
  )
  socket.onMessages({
    tryzoomqrcode({ qrcode }) {
      if (!qrcode) return
      // 101 gives SMALL just as 1 does, while 99 has no entry and leaves the size untouched here.
      const size = sizes[qrcode]
      if (size) dispatch('setQRCode', size)
      // The waiting room shows it at least as large.
      if (qrcode === fullScreen && !visibleAddinStatus.value) dispatch('setQRFullScreen', true)
      // Unlike the watcher, this answers whatever the lesson status is.
      announce(qrcode)
    },
  })
}
