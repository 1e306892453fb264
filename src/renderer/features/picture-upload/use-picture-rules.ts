import { isPngOrJpeg, sleep } from '@/renderer/common/common-utils'
import { useI18n, type PlainKey } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'

export interface SizeLimit {
  /** A file must be smaller than this. */
  mebibytes: number
  message: PlainKey
}

const usualLimit: SizeLimit = { mebibytes: 10, message: 'student.picsizelimit' }

const maxRetries = 3
const retryStep = 2000

/** Which picture files the user may choose, and how their uploads are retried. */
export function usePictureRules(limit = usualLimit) {
  const { t } = useI18n()
  const toast = useToast()
  /** Counts over all of the component's uploads, until one finally fails. */
  let retryTimes = 0

  /** Tells the user why a file is refused. */
  function check(file: File, isPicture = isPngOrJpeg(file)): boolean {
    const isTooLarge = file.size >= limit.mebibytes * 1024 ** 2
    if (!isTooLarge && isPicture) return true
    toast({ type: 'warning', message: t(isTooLarge ? limit.message : 'student.reuploadpiconly') })
    return false
  }

  /** Repeats an attempt that throws. After the last failure it tells the user and returns undefined. */
  async function retryUpload<Result>(
    attempt: () => Promise<Result>,
    failure: () => PlainKey = () => 'student.networkerror',
  ): Promise<Result | undefined> {
    for (;;) {
      try {
        return await attempt()
      } catch (error) {
        console.error('[uploadImage] exception:%s', (error as Error).message)
      }
      if (retryTimes >= maxRetries) break
      await sleep(retryStep * ++retryTimes)
    }
    retryTimes = 0
    toast({ type: 'error', message: t(failure()), duration: 3000 })
    return undefined
  }

  return { check, retryUpload }
}
