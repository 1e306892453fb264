import type { PenEventName, PenReport } from '../records/pens'

/** The network adapter of the answer devices' base station. */
export interface StationAdapter {
  /** The system's name of the interface. */
  networkName: string
  /** It holds the fixed address. */
  authorized: boolean
}

/** Digital pens, and the base station of the answer devices. */
export interface Channels {
  sends: {
    'stop-digital-pens': void
    'stop-rush': void
  }
  calls: {
    /** Opens a race among the answer devices. False if they can't race. From now on the caller gets "rush-pressed". */
    'start-rush': () => boolean
    /** From now on the caller gets "digital-pen-events". Without its device, the SDK does not start. */
    'start-digital-pens': () => 'started' | 'no-device' | 'no-sdk'
    /** Null if the station is not plugged in. Rejects if there is no tool to ask. */
    'check-vote-station': () => StationAdapter | null
    /** Asks for administrator rights to give the adapter its address. True once the change has been started. */
    'set-vote-station-address': () => boolean
  }
  notices: {
    'rush-pressed': { schoolNumber: string }
    /** In the order of the SDK's reports. */
    'digital-pen-events': { name: PenEventName; report: PenReport }[]
  }
}
