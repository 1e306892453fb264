import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { createQueue } from '@/renderer/common/queue'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import type { Absentee } from '@/shared/endpoints/members'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'

interface Race {
  /** Students with an answer device need not check in. Undefined if the service doesn't tell who they are. */
  absentees: Promise<Absentee[] | undefined>
  /** Judges one press after the other: the first student may take longer to find. */
  inOrder: ReturnType<typeof createQueue>
}

/** Opens and closes races on the answer devices, and names the student who was first. */
export function useRushDevices(): void {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  /** Until somebody has won it. */
  let race: Race | undefined

  async function fetchAbsentees(): Promise<Absentee[] | undefined> {
    const config = { timeout: 5000 }
    const reply = await callService('GET', API.teacher.get_uncheckin_list, undefined, config)
    return reply.ok ? (reply.data?.items ?? []) : undefined
  }

  async function open(): Promise<void> {
    const opened = (race = { absentees: fetchAbsentees(), inOrder: createQueue() })
    if ((await bridge.invoke('start-rush')) || race !== opened) return
    dispatch('vote/setVisibleRush', false)
    toast({ message: t('problems.rushNoDevices'), type: 'warning', duration: 3000 })
  }

  function close(): void {
    race = undefined
    bridge.send('stop-rush')
  }

  // A page that was reloaded in a race has not closed it.
  close()
  eventBus.handle('VOTE_RUSH', { rushstart: open, rushend: close })

  async function judge(pressed: Race, schoolNumber: string): Promise<void> {
    if (race !== pressed) return
    const isFirst = (student: Pick<Absentee, 'schoolNumber'>) => student.schoolNumber === schoolNumber
    const present = state.members.find(isFirst)
    const absentees = present ? [] : await pressed.absentees
    // Another class's device can't win, unless nobody can tell whose it is.
    const student = present ?? (absentees ? absentees.find(isFirst) : { name: '', avatar: '' })
    if (!student || race !== pressed) return
    race = undefined
    const { name = '', avatar = '' } = student
    eventBus.emit('VOTE_RUSH', { command: 'rushsuc', val: { name, avatar, schoolNumber } })
  }
  const stopPresses = bridge.on('rush-pressed', ({ schoolNumber }) => {
    const pressed = race
    void pressed?.inOrder(() => judge(pressed, schoolNumber))
  })
  onScopeDispose(() => {
    stopPresses()
    // The panel goes later than this, so its own message is missed.
    close()
  })
}
