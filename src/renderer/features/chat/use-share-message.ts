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
  const copy = copyInFull(bubble)
  try {
    await Promise.allSettled([...copy.querySelectorAll('img')].map(image => image.decode()))
    const picture = await snapdom.toBlob(copy, {
      type: 'png',
      dpr: 1,
      scale: window.devicePixelRatio || 2,
      embedFonts: true,
    })
    return new File([picture], `${Date.now()}.png`, { type: 'image/png' })
  } finally {
    copy.remove()
  }
}

/** Nobody can scroll a picture: it is as wide as the widest table or formula, and long lines of code are broken. */
function copyInFull(bubble: HTMLElement): HTMLElement {
  const copy = bubble.cloneNode(true) as HTMLElement
  for (const button of copy.querySelectorAll('.msg__toolbar, .hl-code-action')) button.remove()
  for (const word of copy.querySelectorAll('.highlight')) word.classList.remove('highlight')
  for (const code of copy.querySelectorAll<HTMLElement>('pre, pre code')) {
    code.style.whiteSpace = 'pre-wrap'
    code.style.overflowWrap = 'anywhere'
  }
  Object.assign(copy.style, { position: 'fixed', left: '-99999px', maxWidth: 'none' })
  copy.style.width = `${bubble.offsetWidth}px`
  bubble.after(copy)
  const scrollable = [...copy.querySelectorAll('table, .formula-block')]
  const hidden = scrollable.map(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)
  copy.style.width = `${bubble.offsetWidth + Math.max(0, ...hidden)}px`
  return copy
}
