import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { ShareState } from '@/shared/ai-constants'
import type { ChatMessage } from '@/shared/records/ai'
import { ref } from 'vue'
import { useChatContext } from './chat-context'
import { OssMultipartUploader, type UploadReport } from './oss-multipart-uploader'

/** Draws a message, or another element, as a picture and shows that to the class of the running lesson. */
export function useShareMessage() {
  const { t } = useI18n()
  const toast = useToast()
  const { agent } = useChatContext()
  const shareState = ref<ShareState>(ShareState.NOT_START)

  /** Failures are logged only. */
  async function captureMsg({ id }: ChatMessage): Promise<void> {
    const bubble = id && document.getElementById(String(id))?.querySelector<HTMLElement>('.msg__bubble')
    if (!bubble) return
    shareState.value = ShareState.GENERATING
    try {
      const { snapdom } = await import('@zumer/snapdom')
      const picture = await snapdom.toBlob(bubble, {
        type: 'png',
        dpr: 1,
        scale: window.devicePixelRatio || 2,
        embedFonts: true,
        exclude: ['.msg__toolbar'],
        excludeMode: 'remove',
      })
      await sharePicture(new File([picture], `${Date.now()}.png`, { type: 'image/png' }))
    } catch (error) {
      console.error('[captureMsg] exception:%s', (error as Error).message)
    }
  }

  async function sharePicture(file: File): Promise<void> {
    shareState.value = ShareState.UPLOADING
    let stored: UploadReport = {}
    await new OssMultipartUploader(agent.value).upload(file, report => (stored = report))
    if (!stored.file_url) return
    shareState.value = ShareState.SHARING
    await sendToStudents(stored.file_url)
  }

  async function sendToStudents(url: string): Promise<void> {
    const reply = await callService('POST', API.teacher.share_screenshot, { url })
    if (!reply.ok) return console.error('share_screenshot:', reply.message)
    shareState.value = ShareState.DONE
    toast({ type: 'success', message: t('teacher.sendsuccess') || '发送成功' })
  }

  return { shareState, captureMsg, sendToStudents }
}
