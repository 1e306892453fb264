import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import type { Absentee } from '@/shared/endpoints/members'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'

/** Opens and closes races on the answer devices, and names the student who was first. */
export function useRushDevices(): void {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  /** `absentees`: students with an answer device need not check in. */
  let race: { absentees: Promise<Absentee[]>; isWon?: true } | undefined

  async function fetchAbsentees(): Promise<Absentee[]> {
    const config = { timeout: 5000 }
    const { data } = await callService('GET', API.teacher.get_uncheckin_list, undefined, config)
    return data?.items ?? []
  }

  async function open(): Promise<void> {
    const opened = (race = { absentees: fetchAbsentees() })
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
  const stopPresses = bridge.on('rush-pressed', async ({ schoolNumber }) => {
    const pressed = race
    if (!pressed || pressed.isWon) return
    pressed.isWon = true
    const isFirst = (student: Pick<Absentee, 'schoolNumber'>) => student.schoolNumber === schoolNumber
    const { name = '', avatar = '' } =
      state.members.find(isFirst) ?? (await pressed.absentees).find(isFirst) ?? {}
    if (race === pressed)
      eventBus.emit('VOTE_RUSH', { command: 'rushsuc', val: { name, avatar, schoolNumber } })
  })
  onScopeDispose(() => {
    stopPresses()
    // The panel goes later than this, so its own message is missed.
    close()
  })
}
