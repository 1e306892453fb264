import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useLessonView } from '@/renderer/features/lesson/use-lesson-view'
import { LessonAllStatus, QRCodeSize } from '@/shared/constants'
import type { OutgoingMessage } from '@/shared/lesson-messages'
import { useStore } from '@/store'
import { watch } from 'vue'

const sizes: Partial<Record<number, QRCodeSize>> = {
  1: QRCodeSize.SMALL,
  2: QRCodeSize.BIG,
  101: QRCodeSize.SMALL,
  102: QRCodeSize.BIG,
}
export const fullScreen = 99

/** The size of the QR code: the teacher's phone can change it, and changes are announced on the socket. */
export function useQrDisplay(): void {
  const { onMessages, send } = useLessonSession()
  const { state, dispatch } = useStore()
  const { visibleAddinStatus } = useLessonView()

  function announce(qrcode: OutgoingMessage<'qrcodezoomed'>['qrcode']): void {
    if (state.lesson) send('qrcodezoomed', { qrcode })
  }

  watch(
    () => state.qrcode,
    size => state.lessonStatus === LessonAllStatus.lessoning && announce(size),
  )
  watch(
    () => state.QRFullScreen,
    full => {
      dispatch('setQRCode', full ? QRCodeSize.BIG : QRCodeSize.SMALL)
      if (!full) return
      // They would cover the code.
      if (state.visibleRollcall) dispatch('setVisibleRollcall', false)
      if (state.visibleMembers) dispatch('setVisibleMembers', false)
    },
  )
  onMessages({
    tryzoomqrcode({ qrcode }) {
      if (!qrcode) return
      const size = sizes[qrcode]
      if (size) dispatch('setQRCode', size)
      // The waiting room shows it at least as large.
      if (qrcode === fullScreen && !visibleAddinStatus.value) dispatch('setQRFullScreen', true)
      announce(qrcode)
    },
  })
}
