import type { PenEventName, PenReport } from '@/shared/records/pens'
import { EventEmitter } from 'node:events'

type Callback = (report?: PenReport | null) => void

/** What the native pen SDK exports. */
export interface NativePenSdk {
  /** Returns 0 if the SDK has started. */
  intDigitalPen(): number
  destoryDigitalPenAP(): unknown
  setPenInfoCB(callback: Callback): unknown
  setPenActionCB(callback: Callback): unknown
}

/** The event to emit, by the `event` of a report. */
const infoEvents = new Map<string, PenEventName>([['getPen', 'getPen']])
const actionEvents = new Map<string, PenEventName>([
  ['write', 'penWrite'],
  ['connect', 'penConnect'],
  ['disConnect', 'penDisConnect'],
  ['penUp', 'penUp'],
  ['penDown', 'penDown'],
])

export const penEventNames = [...infoEvents.values(), ...actionEvents.values()]

/** The only contact with the pen SDK. Nothing here throws, neither to the caller nor into the SDK. */
export class DigitalPenSdk extends EventEmitter<Record<PenEventName, [PenReport]>> {
  readonly version = '1.0.0'
  ready = false

  constructor(private readonly sdk?: NativePenSdk) {
    super()
  }

  init(): void {
    logErrors(() => {
      if (!this.sdk) throw new Error('there is no pen SDK')
      // First, because the SDK reports the pens that are connected while it starts.
      this.initEventHandler(this.sdk)
      this.ready = this.sdk.intDigitalPen() === 0
    })
  }

  destroy(): void {
    if (this.ready) logErrors(() => this.sdk?.destoryDigitalPenAP())
    this.ready = false
  }

  private initEventHandler(sdk: NativePenSdk): void {
    const callbackFor =
      (events: Map<string, PenEventName>): Callback =>
      report =>
        logErrors(() => {
          const name = report && events.get(report.event)
          if (name) this.fire(name, report)
        })
    sdk.setPenInfoCB(callbackFor(infoEvents))
    sdk.setPenActionCB(callbackFor(actionEvents))
  }

  /** Listeners run after the SDK's callback has returned. */
  private fire(name: PenEventName, report: PenReport): void {
    setImmediate(() => logErrors(() => this.emit(name, report)))
  }
}

function logErrors(step: () => unknown): void {
  try {
    step()
  } catch (error) {
    console.error('[DigitalPenSdk] exception:%s', error)
  }
}
