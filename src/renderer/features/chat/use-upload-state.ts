import { computed, ref, useTemplateRef } from 'vue'
import type Uploader from './uploader.vue'

export interface UploadRecord {
  /** First a local preview, then the public address. Empty for none. */
  url: string
  loading: boolean
  isSuccess: boolean
  visible: boolean
  /** The picture's size, as in "|640x480|". */
  ratio: string | null
}

const noUpload = (): UploadRecord => ({
  url: '',
  loading: false,
  isSuccess: true,
  visible: false,
  ratio: null,
})

/**
 * The picture attached to a question. The component gives its `Uploader` the ref "uploaderRef" and binds
 * `uploaderProps` to it.
 */
export function useUploadState() {
  const uploads = ref(noUpload())
  const uploaderRef = useTemplateRef<InstanceType<typeof Uploader>>('uploaderRef')

  /** The file is uploaded: `url` is no local preview. */
  const isRealUrl = computed(() => uploads.value.url !== '' && !uploads.value.url.includes('blob:'))

  function handleBeforeUpload(
    _file: File,
    url: string,
    { naturalWidth, naturalHeight }: HTMLImageElement,
  ): void {
    const ratio = `|${naturalWidth}x${naturalHeight}|`
    uploads.value = { url, ratio, visible: true, loading: true, isSuccess: true }
  }

  function handleUploadSuccess({ data }: { success: true; data: { url: string } }): void {
    Object.assign(uploads.value, { loading: false, isSuccess: true, url: data.url })
  }

  function handleUploadError(): void {
    Object.assign(uploads.value, { loading: false, isSuccess: false })
  }

  function handleUploadDel(): void {
    Object.assign(uploads.value, { url: '', visible: false, loading: false })
    uploaderRef.value?.abortUpload()
  }

  /** A picture on the clipboard is uploaded; anything else is pasted as usual. */
  function handlePaste(event: ClipboardEvent): void {
    const items = [...(event.clipboardData?.items ?? [])]
    const file = items.find(({ type }) => type.startsWith('image/'))?.getAsFile()
    if (!file) return
    event.preventDefault()
    void uploaderRef.value?.handleFileUpload(file)
  }

  function resetUpload(): void {
    uploads.value = noUpload()
  }

  const uploaderProps = computed(() => ({
    allowTypes: ['image/png', 'image/jpg', 'image/jpeg'],
    maxSize: 5,
    maxRatio: [6000, 6000],
    disabled: uploads.value.loading,
    handleBeforeUpload,
    handleUploadSuccess,
    handleUploadError,
  }))

  return {
    uploads,
    uploaderRef,
    uploaderProps,
    isRealUrl,
    handleUploadDel,
    handlePaste,
    resetUpload,
  }
}
