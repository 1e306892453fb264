/*
 * Controls the microphones of meeting members by socket messages and never changes their state
 * itself. `toggleMicrophone` mutes a member whose audio is on and otherwise sends an invitation,
 * while `muteAll` asks first and then sends the ids of all speakers through the same `mute`.
 */
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useQuestion } from '@/renderer/ui/use-question'
import { useToast } from '@/renderer/ui/use-toast'
import type { Id } from '@/shared/records/id'
import type { Member } from '@/shared/records/member'
import { useStore } from '@/store'

/** The teacher mutes members of the meeting, or invites them to speak. The icons change when the service answers. */
export function useMicrophones() {
  const { state } = useStore()
  const { send } = useLessonSession()
  const { t } = useI18n()
  const { after } = useTimers()
  const confirm = useOwnConfirm()
  const ask = useQuestion('common.confirm')
  const toast = useToast()

  function mute(uid: Id[]): void {
    send('controldevice', { type: 'audio', value: false, uid })
  }

  function invite({ id }: Member): void {
    send('openaudio', { user_id: id })
    // The toast confirms the sending, not the member's consent; it appears half a second later
    // without waiting for an answer.
    after(500, () => toast({ type: 'success', message: t('teacher.requestssent') }))
  }

  function toggleMicrophone(member: Member): void {
    if (member.audio) return mute([member.id])
    // Without a device ban the invitation goes out directly. Under a ban the teacher has to
    // confirm it by name first.
    if (!state.meeting.bandevice) return invite(member)
    ask(t('teacher.invitetospeak', { name: member.name }), () => invite(member))
  }

  function muteAll(): void {
    // Collected before the question is shown; the confirmation mutes exactly these ids.
    const ids = state.speakers.map(({ id }) => id)
    confirm({
      data: {
        title: t('teacher.membermute'),
        message: t('teacher.membermutetip'),
        confirmText: t('common.finishok'),
        cancelText: t('common.cancel'),
        showCancel: true,
      },
      confirm: () => mute(ids),
    })
  }

  return { toggleMicrophone, muteAll }
}
