import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService, unwrap } from '@/renderer/common/call-service'
import { dataURLtoFile } from '@/renderer/common/common-utils'
import { uploadPicture } from '@/renderer/common/qiniu-uploader'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import type { AskAICommand } from '@/shared/process-messages'
import { onScopeDispose, ref, type Ref } from 'vue'

type Receiver = 'class' | 'companion'

/**
 * The two ways in which a marked crop leaves the page. After a failure the teacher is told, the crop stays and the
 * button can be pressed again.
 */
export function useSendPicture(
  canvas: Readonly<Ref<HTMLCanvasElement | null>>,
  onSent: (receiver: Receiver) => void,
) {
  const { t } = useI18n()
  const toast = useToast()
  const { after } = useTimers()
  const visibleLoading = ref(false)
  /** The pictures that are on their way, each with its receiver. */
  const underWay = new Set<string>()
  let cancelLoadingTimer = () => {}
  /** The teacher has closed this shot; a late reply must not end the next one. */
  let isClosed = false
  onScopeDispose(() => (isClosed = true))

  async function send(
    receiver: Receiver,
    loadingTime: number,
    deliver: (url: string, picture: HTMLCanvasElement) => unknown,
  ) {
    const picture = canvas.value
    if (!picture) return
    visibleLoading.value = true
    cancelLoadingTimer()
    cancelLoadingTimer = after(loadingTime, () => (visibleLoading.value = false))
    const source = picture.toDataURL('image/jpeg')
    const message = `${receiver} ${source}`
    // On a slow line the teacher presses again, perhaps after another mark.
    if (underWay.has(message)) return
    underWay.add(message)
    let isSent = true
    try {
      await deliver(await uploadPicture(dataURLtoFile(source, String(Date.now()))), picture)
    } catch (error) {
      isSent = false
      console.error('Sending the screenshot failed:', error)
      if (!isClosed) toast({ message: t('teacher.sendfail'), type: 'error', duration: 3000 })
    }
    underWay.delete(message)
    if (underWay.size > 0) return
    visibleLoading.value = false
    if (isSent && !isClosed) onSent(receiver)
  }

  const handleSave = () =>
    send('class', 5000, async url => unwrap(await callService('POST', API.teacher.share_screenshot, { url })))

  const handleAskAI = (command: AskAICommand) =>
    send('companion', 3000, (url, { width, height }) => {
      bridge.send('open-lecture-assistant')
      bridge.send('send-msg-to-lecture-assistant', {
        op: 'ASK_AI',
        data: { from: 'screenshot', command, url, size: { width, height } },
      })
    })

  return { visibleLoading, handleSave, handleAskAI }
}
