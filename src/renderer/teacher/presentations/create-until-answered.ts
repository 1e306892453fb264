import type { CallFailure } from '@/renderer/common/call-service'
import { untilAnswered } from '@/renderer/common/until-answered'
import { createPresentation } from '@/renderer/features/slides/presentation-calls'
import type { Presentation } from '@/shared/records/presentation'

/** A dead connection takes more than a minute to fail. */
const longestAnswer = 10_000

interface Options {
  /** Aborts when the document is closed, which also ends the repetition. */
  signal: AbortSignal
  /** Called once, if the network or the service fails at first or takes long to answer. */
  onDelayed: () => void
}

/** Creates the presentation as soon as the service can take it. Resolves to false if that refuses. */
export async function createUntilAnswered(
  presentation: Presentation,
  { signal, onDelayed }: Options,
): Promise<boolean> {
  let isDelayed = false
  function reportDelay(): void {
    if (!isDelayed && !signal.aborted) onDelayed()
    isDelayed = true
  }
  const timer = setTimeout(reportDelay, longestAnswer)
  const reply = await untilAnswered<boolean>(async () => {
    let failure = undefined as CallFailure | undefined
    const ok = await createPresentation(presentation, { signal, onFailure: reply => (failure = reply) })
    if (failure?.isTemporary) reportDelay()
    return failure ?? { ok: true, data: ok }
  })
  clearTimeout(timer)
  return reply.ok && reply.data
}
