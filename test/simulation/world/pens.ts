import type { NativePenSdk } from '@/main/devices/digital-pen-sdk'
import type { PenReport } from '@/shared/records/pens'
import type { Clock } from './clock'
import { createPens, type Command } from '../../../stand-ins/pens/pens'

type Listener = Parameters<NativePenSdk['setPenActionCB']>[0]

/** The class's digital pens at the computer's base station. What they report while no program listens is lost. */
export class Pens {
  constructor(private readonly clock: Clock) {}

  private onInfo?: Listener
  private onAction?: Listener
  private isRunning = false
  /** Without the station, the SDK doesn't start. One that runs goes on once it is back (believed). */
  private hasStation = true
  /** When the station was plugged in. */
  since = 0
  private readonly away = new Set<number>()

  readonly sdk: NativePenSdk = {
    intDigitalPen: () => {
      if (!this.hasStation) return -1
      this.isRunning = true
      for (const penSerial of this.pens.connected) this.onInfo?.({ event: 'getPen', penSerial })
      return 0
    },
    destoryDigitalPenAP: () => this.end(),
    setPenInfoCB: listener => (this.onInfo = listener),
    setPenActionCB: listener => (this.onAction = listener),
  }

  private readonly pens = createPens((report: PenReport) => this.isRunning && this.onAction?.(report))

  end(): void {
    this.isRunning = false
  }

  reaches = (pen: number): boolean => this.hasStation && !this.away.has(pen)

  /** Ticks boxes of the answer card. */
  mark = (pen: number, command: Omit<Command, 'pens'>) =>
    this.reaches(pen) && this.pens.commands.mark({ ...command, pens: [pen] })

  /** Writes on other paper. */
  write = (pen: number, command: Omit<Command, 'pens'>) =>
    this.reaches(pen) && this.pens.commands.write({ ...command, pens: [pen] })

  /** A pen is carried out of the station's reach, or back. */
  carry(pen: number, isAway: boolean): void {
    if (isAway) void this.pens.commands.disconnect({ pens: [pen] })
    if (isAway) this.away.add(pen)
    else this.away.delete(pen)
  }

  unplugStation(): void {
    const connected = [...this.pens.connected].map(serial => Number(serial.slice(4)))
    void this.pens.commands.disconnect({ pens: connected })
    this.hasStation = false
  }

  plugInStation(): void {
    this.since = this.clock.now()
    this.hasStation = true
  }
}
