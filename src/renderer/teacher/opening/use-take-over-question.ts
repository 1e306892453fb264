import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { sameId, type Id } from '@/shared/records/id'
import type { OnLessonClassroom } from '@/shared/records/lesson'

/**
 * Asks before a lesson of a clone class ends for the new one. `goOn` gets all chosen classes, or only the idle ones if
 * the teacher declines.
 */
export function useTakeOverQuestion() {
  const { t } = useI18n()
  const confirm = useOwnConfirm()

  return (chosen: Id[], running: OnLessonClassroom[], goOn: (classrooms: Id[]) => void): void => {
    const idle = chosen.filter(id => !running.some(({ classroomId }) => sameId(classroomId, id)))
    if (idle.length === chosen.length) return goOn(chosen)
    confirm({
      data: {
        title: t('common.prompt'),
        message: t('index.onlessondeprive'),
        confirmText: t('common.confirm'),
        cancelText: t('common.cancel'),
        showCancel: true,
        showClose: true,
        isWarning: true,
        noshadow: true,
      },
      confirm: () => goOn(chosen),
      cancel: () => goOn(idle),
    })
  }
}
