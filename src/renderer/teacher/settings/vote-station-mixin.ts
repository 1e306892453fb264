import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { ref } from 'vue'

/** A running state stays this long after its work, so that it can be read. */
const lingering = 500

/** Finds the answer devices' base station, and gives its network adapter the fixed address. */
export function voteStationMixin() {
  const { after } = useTimers()
  const voteConnect = ref(false)
  const checkingConnect = ref(false)
  const authorized = ref(false)
  /** The address is being changed. */
  const authorization = ref(false)

  async function checkVoteConnect(showChecking = false): Promise<boolean> {
    if (showChecking) checkingConnect.value = true
    try {
      const station = await bridge.invoke('check-vote-station')
      voteConnect.value = Boolean(station)
      if (station) authorized.value = station.authorized
      after(lingering, () => (checkingConnect.value = false))
      return voteConnect.value
    } catch {
      // The main process has logged why.
      checkingConnect.value = false
      return false
    }
  }

  async function setIpAdress(): Promise<void> {
    if (authorization.value) return
    authorization.value = true
    if (!authorized.value && (await bridge.invoke('set-vote-station-address'))) await checkVoteConnect()
    after(lingering, () => (authorization.value = false))
  }

  return { voteConnect, checkingConnect, authorized, authorization, checkVoteConnect, setIpAdress }
}
