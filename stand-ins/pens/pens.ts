import type { PenReport } from '@/shared/records/pens'
import { setTimeout as sleep } from 'node:timers/promises'
import { sampleAnswer, tick, type CardBox, type Stroke } from './recordings'

/** What the pens are told to do. All of `pens` do it at once. */
export interface Command {
  /** Their numbers: 1 is "PEN-001". */
  pens: number[]
  /** For `write`; by default a worked answer. */
  strokes?: Stroke[]
  /** For `write`: the page's address. */
  page?: string
  /** For `mark`. */
  boxes?: CardBox[]
  /** Milliseconds between two points; 0 for one burst. */
  interval?: number
}

export const serialOf = (pen: number) => `PEN-${String(pen).padStart(3, '0')}`

const cardPage = '0.1'

/** A class's pens. Each command resolves when its last report is out. */
export function createPens(report: (report: PenReport) => void) {
  const connected = new Set<string>()

  function setConnected(penSerial: string, isConnected: boolean): void {
    if (connected.has(penSerial) === isConnected) return
    if (isConnected) connected.add(penSerial)
    else connected.delete(penSerial)
    report({ event: isConnected ? 'connect' : 'disConnect', penSerial })
  }

  async function play(pen: number, pageSerial: string, strokes: Stroke[], interval = 0): Promise<void> {
    const penSerial = serialOf(pen)
    setConnected(penSerial, true)
    for (const stroke of strokes) {
      report({ event: 'penDown', penSerial })
      for (const { x, y } of stroke) {
        report({ event: 'write', penSerial, pageSerial, x, y })
        await (interval > 0 ? sleep(interval) : undefined)
      }
      report({ event: 'penUp', penSerial })
    }
  }

  const commands = {
    connect: async ({ pens }: Command) => pens.forEach(pen => setConnected(serialOf(pen), true)),
    disconnect: async ({ pens }: Command) => pens.forEach(pen => setConnected(serialOf(pen), false)),
    async write({ pens, strokes, page = '1.1', interval }: Command) {
      await Promise.all(pens.map(pen => play(pen, page, strokes ?? sampleAnswer(pen), interval)))
    },
    async mark({ pens, boxes = [], interval }: Command) {
      await Promise.all(pens.map(pen => play(pen, cardPage, boxes.map(tick), interval)))
    },
  }
  return { commands, connected }
}

export type CommandName = keyof ReturnType<typeof createPens>['commands']
