import type { NativePenSdk } from '@/main/devices/digital-pen-sdk'
import { createPens } from '../../../stand-ins/pens/pens'

/** The class's digital pens at the computer's receiver. What they report while no program listens is lost. */
export class Pens {
  private report?: Parameters<NativePenSdk['setPenActionCB']>[0]

  readonly sdk: NativePenSdk = {
    intDigitalPen: () => 0,
    destoryDigitalPenAP: () => this.end(),
    setPenInfoCB() {},
    setPenActionCB: report => (this.report = report),
  }

  /** Their buttons: `mark` ticks boxes of the answer card, and `write` writes on other paper. */
  readonly commands = createPens(report => this.report?.(report)).commands

  end(): void {
    this.report = undefined
  }
}
