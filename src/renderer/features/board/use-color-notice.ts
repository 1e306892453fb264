import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import type { ColorName } from './colors'

/** Returns a function that tells the teacher which colour the pen has now. */
export function useColorNotice() {
  const { t } = useI18n()
  const toast = useToast()
  return (name: ColorName) =>
    toast({
      message: t('teacher.changecolor', { color: t(`teacher.${name}`) }),
      type: 'success',
      duration: 2000,
    })
}
