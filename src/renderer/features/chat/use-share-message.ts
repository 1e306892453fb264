import { useSendToStudents } from '@/renderer/features/lesson/use-send-to-students'
import type { ChatMessage } from '@/shared/records/ai'
import { useChatContext } from './chat-context'
import { OssMultipartUploader } from './oss-multipart-uploader'

/** Returns a function that draws a message as a picture and shows that to the class of the running lesson. */
export function useShareMessage() {
  const { agent } = useChatContext()
  const sendToStudents = useSendToStudents({ quietly: true })

  return async function captureMsg({ id }: ChatMessage): Promise<void> {
    const bubble = id && document.getElementById(String(id))?.querySelector<HTMLElement>('.msg__bubble')
    if (bubble)
      await sendToStudents(async () => new OssMultipartUploader(agent.value).store(await drawBubble(bubble)))
  }
}

async function drawBubble(bubble: HTMLElement): Promise<File> {
  const { snapdom } = await import('@zumer/snapdom')
  const picture = await snapdom.toBlob(bubble, {
    type: 'png',
    dpr: 1,
    scale: window.devicePixelRatio || 2,
    embedFonts: true,
    exclude: ['.msg__toolbar'],
    excludeMode: 'remove',
  })
  return new File([picture], `${Date.now()}.png`, { type: 'image/png' })
}
