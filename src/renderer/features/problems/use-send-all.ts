import { dataURLtoFile } from '@/renderer/common/common-utils'
import { qiniuUploader, uploadPicture } from '@/renderer/common/qiniu-uploader'
import { useSendToStudents } from '@/renderer/features/lesson/use-send-to-students'
import { ref, toValue, type MaybeRefOrGetter } from 'vue'

/** Sends a picture of the page to every student. Each press shares one, until a share has succeeded. */
export function useSendAll(page: MaybeRefOrGetter<HTMLElement | null | undefined>) {
  const sendToStudents = useSendToStudents()
  const hasSendAll = ref(false)
  qiniuUploader.init()

  async function handleSendAll(): Promise<void> {
    const element = toValue(page)
    if (hasSendAll.value || !element) return
    const isSent = await sendToStudents(async () => uploadPicture(await drawElement(element)))
    hasSendAll.value ||= isSent
  }

  return { hasSendAll, handleSendAll }
}

async function drawElement(element: HTMLElement): Promise<File> {
  if (element instanceof HTMLCanvasElement)
    return dataURLtoFile(onDarkGround(element).toDataURL(), String(Date.now()))
  const { snapdom } = await import('@zumer/snapdom')
  const picture = await snapdom.toBlob(element, { type: 'png', dpr: 1, embedFonts: true })
  return new File([picture], String(Date.now()), { type: 'image/png' })
}

/** Students may see it on white, and a word cloud has colours for the class screen. */
function onDarkGround(canvas: HTMLCanvasElement): HTMLCanvasElement {
  const copy = canvas.cloneNode() as HTMLCanvasElement
  const context = copy.getContext('2d')!
  context.fillStyle = '#14213d'
  context.fillRect(0, 0, copy.width, copy.height)
  context.drawImage(canvas, 0, 0)
  return copy
}
