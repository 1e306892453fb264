import { API } from '@/renderer/common/api'
import { callService, unwrap } from '@/renderer/common/call-service'
import { dataURLtoFile } from '@/renderer/common/common-utils'
import { qiniuUploader, uploadPicture } from '@/renderer/common/qiniu-uploader'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { ref, toValue, type MaybeRefOrGetter } from 'vue'

/** Sends a picture of the page to every student. Each press shares one, until a share has succeeded. */
export function useSendAll(page: MaybeRefOrGetter<HTMLElement | null | undefined>) {
  const { t } = useI18n()
  const toast = useToast()
  const hasSendAll = ref(false)
  qiniuUploader.init()

  async function handleSendAll(): Promise<void> {
    const element = toValue(page)
    if (hasSendAll.value || !element) return
    try {
      const url = await uploadPicture(await drawElement(element))
      unwrap(await callService('POST', API.teacher.share_screenshot, { url }))
      hasSendAll.value = true
      toast({ message: t('teacher.sendsuccess'), type: 'success', duration: 2000 })
    } catch (error) {
      console.error('handleSendAll:', error)
    }
  }

  return { hasSendAll, handleSendAll }
}

async function drawElement(element: HTMLElement): Promise<File> {
  if (element instanceof HTMLCanvasElement) return dataURLtoFile(element.toDataURL(), String(Date.now()))
  const { snapdom } = await import('@zumer/snapdom')
  const picture = await snapdom.toBlob(element, { type: 'png', dpr: 1, embedFonts: true })
  return new File([picture], String(Date.now()), { type: 'image/png' })
}
