import type { RunningProgram, SystemInfo } from '../records/system'

/** Network checks, running programs and the computer’s sleep. */
export interface Channels {
  calls: {
    /** Pings a host; `timeout` is in seconds per request. */
    'ping-host': (probe: { host: string; count: number; timeout: number }) => PingResult
    /** Resets the system's network stack, after an elevation prompt. False if the user declines. */
    'reset-network': () => boolean
    /** The first running program whose name contains `name`, in lower case. */
    'check-txmeet-launch': (options: { name: string }) => RunningProgram | null
    'get-system-info': () => SystemInfo
    'copy-text': (text: string) => void
  }
  notices: {
    /** The computer wakes up. After more than three minutes, nothing may go on air again by itself. */
    'system-resumed': { sleptLong: boolean }
  }
}

export interface PingResult {
  /** At least one reply came. */
  alive: boolean
  /** Average round trip in milliseconds, "unknown" without a reply. */
  avg: string
}
