import type { PenEventName, PenReport } from '@/shared/records/pens'
import { EventEmitter } from 'node:events'

type Callback = (report?: PenReport | null) => void
type Handler = (report: PenReport) => void

/** What the native pen SDK exports. */
export interface NativePenSdk {
  /** Returns 0 if the SDK has started. */
  intDigitalPen(): number
  destoryDigitalPenAP(): unknown
  setPenInfoCB(callback: Callback): unknown
  setPenActionCB(callback: Callback): unknown
}

export const penEventNames: PenEventName[] = [
  'getPen',
  'penWrite',
  'penConnect',
  'penDisConnect',
  'penUp',
  'penDown',
]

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
    sdk.setPenInfoCB(callbackFor({ getPen: this.handleOnPen }))
    sdk.setPenActionCB(
      callbackFor({
        write: this.handleOnWrite,
        connect: this.handleOnConnect,
        disConnect: this.handleOnDisConnect,
        penUp: this.handleOnPenUp,
        penDown: this.handleOnPenDown,
      }),
    )
  }

  private readonly handleOnPen: Handler = report => this.fire('getPen', report)
  private readonly handleOnWrite: Handler = report => this.fire('penWrite', report)
  private readonly handleOnConnect: Handler = report => this.fire('penConnect', report)
  private readonly handleOnDisConnect: Handler = report => this.fire('penDisConnect', report)
  private readonly handleOnPenUp: Handler = report => this.fire('penUp', report)
  private readonly handleOnPenDown: Handler = report => this.fire('penDown', report)

  /** Listeners run after the SDK's callback has returned. */
  private fire(name: PenEventName, report: PenReport): void {
    setImmediate(() => logErrors(() => this.emit(name, report)))
  }
}

/** Picks the handler by the report's `event`, and ignores other reports. */
function callbackFor(handlers: Record<string, Handler>): Callback {
  return report =>
    logErrors(() => report && Object.hasOwn(handlers, report.event) && handlers[report.event]!(report))
}

function logErrors(step: () => unknown): void {
  try {
    step()
  } catch (error) {
    console.error('[DigitalPenSdk] exception:%s', error)
  }
}
