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

/**
 * The two ways in which a marked crop leaves the page. After a failure the teacher is told, the crop stays and the
 * button can be pressed again.
 */
export function useSendPicture(
  canvas: Readonly<Ref<HTMLCanvasElement | null>>,
  onSent: (receiver: 'class' | 'companion') => void,
) {
  const { t } = useI18n()
  const toast = useToast()
  const { after } = useTimers()
  const visibleLoading = ref(false)
  let isBusy = false
  let cancelLoadingTimer = () => {}
  /** The teacher has closed this shot; a late reply must not end the next one. */
  let isClosed = false
  onScopeDispose(() => (isClosed = true))

  const upload = (picture: HTMLCanvasElement) =>
    uploadPicture(dataURLtoFile(picture.toDataURL('image/jpeg'), String(Date.now())))

  async function send(loadingTime: number, deliver: (url: string, picture: HTMLCanvasElement) => unknown) {
    const picture = canvas.value
    if (!picture) return
    visibleLoading.value = true
    cancelLoadingTimer()
    cancelLoadingTimer = after(loadingTime, () => (visibleLoading.value = false))
    if (isBusy) return
    isBusy = true
    try {
      await deliver(await upload(picture), picture)
    } catch (error) {
      console.error('Sending the screenshot failed:', error)
      if (!isClosed) toast({ message: t('teacher.sendfail'), type: 'error', duration: 3000 })
    }
    isBusy = false
    visibleLoading.value = false
  }

  async function sendToStudents(url: string): Promise<void> {
    unwrap(await callService('POST', API.teacher.share_screenshot, { url }))
    if (!isClosed) onSent('class')
  }

  const handleSave = () => send(5000, sendToStudents)

  const handleAskAI = (command: AskAICommand) =>
    send(3000, (url, { width, height }) => {
      bridge.send('open-lecture-assistant')
      bridge.send('send-msg-to-lecture-assistant', {
        op: 'ASK_AI',
        data: { from: 'screenshot', command, url, size: { width, height } },
      })
      if (!isClosed) onSent('companion')
    })

  return { visibleLoading, handleSave, handleAskAI }
}
