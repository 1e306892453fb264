import { encodePicture } from '@/renderer/common/encode-picture'
import { useTimers } from '@/renderer/common/use-timers'
import { loadCanvasPicture } from '@/renderer/features/board/painter'
import { PaperSize, SpreadPaperSize } from '@/shared/constants'
import type { PaperImage } from '@/shared/records/board'
import { useStore } from '@/store'
import { computed, shallowRef, watch, type Ref } from 'vue'
import { dpImgDataMixin } from '../dp-img-data-mixin'

const a3PageType = 3
/** Before a page's picture is asked for again. */
const firstPause = 3000

const toDataURL = (blob: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = Object.assign(new FileReader(), { onerror: reject })
    reader.onload = () => resolve(reader.result as string)
    reader.readAsDataURL(blob)
  })

/** The printed page behind the strokes, and the paper's size, which a loaded picture decides. */
export function usePaperPicture(pageSerial: Readonly<Ref<string>>) {
  const { dispatch } = useStore()
  const { after } = useTimers()
  const { deviceImagesMap, dpImgDataGetImage } = dpImgDataMixin()
  const picture = shallowRef<HTMLImageElement>()
  const entry = computed(() => {
    const found = deviceImagesMap.value[pageSerial.value]
    return typeof found === 'object' ? found : undefined
  })

  /** Unless the map has become another problem's meanwhile. */
  function replaceEntry(page: string, change: (entry: Extract<PaperImage, object>) => PaperImage): void {
    const current = deviceImagesMap.value[page]
    if (typeof current === 'object')
      dispatch('device/setImagesMap', { ...deviceImagesMap.value, [page]: change(current) })
  }

  async function load(page: string, source: string): Promise<HTMLImageElement | undefined> {
    try {
      if (!/^(http|data:)/.test(source)) throw new Error('url error')
      return await loadCanvasPicture(source)
    } catch (error) {
      console.error('The picture of a page did not load:', error)
      replaceEntry(page, () => 'FAILED')
      return undefined
    }
  }

  /** Other boards then need no download. */
  async function cache(page: string, image: HTMLImageElement): Promise<void> {
    const base64String = await toDataURL(
      await encodePicture(await createImageBitmap(image), 'image/webp', 0.8),
    )
    replaceEntry(page, current => ({ ...current, base64String }))
  }

  let pause = firstPause
  // The entry is missing again when the problem's saved map replaces the store's.
  watch([pageSerial, () => pageSerial.value in deviceImagesMap.value], ([page, isKnown], [pageBefore]) => {
    if (page !== pageBefore) pause = firstPause
    if (page !== pageBefore || !isKnown) void dpImgDataGetImage(page)
  })

  // Without its picture a spread is cut off. Some pages never get one, so the pauses grow.
  watch(
    () => deviceImagesMap.value[pageSerial.value] === 'FAILED',
    (hasFailed, _before, onCleanup) => {
      if (!hasFailed) return
      onCleanup(after(pause, () => void dpImgDataGetImage(pageSerial.value)))
      pause *= 2
    },
    { immediate: true },
  )

  watch([pageSerial, () => entry.value?.httpURL], async ([page, httpURL], _before, onCleanup) => {
    let isStale = false
    onCleanup(() => (isStale = true))
    picture.value = undefined
    const cached = entry.value?.base64String
    const image = httpURL && (await load(page, cached ?? httpURL))
    if (!image || isStale) return
    picture.value = image
    if (!cached) await cache(page, image).catch(error => console.error('Caching a page failed:', error))
  })

  const paper = computed(() => {
    const image = picture.value
    const isSpread = image ? image.naturalWidth >= image.naturalHeight : entry.value?.pageType === a3PageType
    return isSpread ? SpreadPaperSize : PaperSize
  })
  return { picture, paper }
}
