import { serviceNow } from '@/renderer/common/service-time'
import type { PenEventName, PenReport, StrokeEntry } from '@/shared/records/pens'

/** Cuts the interleaved events of all pens into strokes. */
export function createStrokeCutter(onStroke: (penSerial: string, stroke: StrokeEntry) => void) {
  /** The strokes being written, by pen serial. */
  const open = new Map<string, StrokeEntry>()

  function end(penSerial: string): void {
    const stroke = open.get(penSerial)
    open.delete(penSerial)
    if (stroke) onStroke(penSerial, stroke)
  }

  function addPoint({ penSerial, pageSerial, x = NaN, y = NaN }: PenReport): void {
    if (!pageSerial || !Number.isFinite(x) || !Number.isFinite(y)) return
    if (open.get(penSerial)?.pageSerial !== pageSerial) {
      end(penSerial)
      open.set(penSerial, { action: 'write', pageSerial, dt: serviceNow(), duration: 0, coords: [] })
    }
    const stroke = open.get(penSerial)!
    stroke.coords.push({ x, y })
    stroke.duration = serviceNow() - stroke.dt
  }

  return {
    /** A "penUp" can get lost on the radio link, so a new "penDown" and a disconnect end a stroke too. */
    take(name: PenEventName, report: PenReport): void {
      if (name === 'penWrite') addPoint(report)
      else if (name !== 'getPen') end(report.penSerial)
    },
    endAll: () => [...open.keys()].forEach(end),
  }
}
