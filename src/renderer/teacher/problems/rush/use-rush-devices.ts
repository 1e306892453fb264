import { bridge } from '@/renderer/common/bridge'
import { eventBus } from '@/renderer/common/event-bus'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'

/** Opens and closes races on the answer devices, and names the student who was first. */
export function useRushDevices(): void {
  const { state } = useStore()
  let isOpen = false

  const stopListening = eventBus.on('VOTE_RUSH', ({ command }) => {
    isOpen = command === 'rushstart'
    if (command === 'rushstart') bridge.send('start-rush')
    else if (command === 'rushend') bridge.send('stop-rush')
  })
  const stopPresses = bridge.on('rush-pressed', ({ schoolNumber }) => {
    if (!isOpen) return
    const { name = '', avatar = '' } =
      state.members.find(member => member.schoolNumber === schoolNumber) ?? {}
    eventBus.emit('VOTE_RUSH', { command: 'rushsuc', val: { name, avatar, schoolNumber } })
  })
  onScopeDispose(() => {
    stopListening()
    stopPresses()
    // The panel goes later than this, so its own message is missed.
    bridge.send('stop-rush')
  })
}
