import type { CallFailure } from '@/renderer/common/call-service'
import { untilAnswered } from '@/renderer/common/until-answered'
import { createPresentation } from '@/renderer/features/slides/presentation-calls'
import type { Presentation } from '@/shared/records/presentation'

interface Options {
  /** Aborts when the document is closed, which also ends the repetition. */
  signal: AbortSignal
  /** Called once, if the network or the service fails at first. */
  onDelayed: () => void
}

/** Creates the presentation as soon as the service can take it. Resolves to false if that refuses. */
export async function createUntilAnswered(
  presentation: Presentation,
  { signal, onDelayed }: Options,
): Promise<boolean> {
  let isDelayed = false
  const reply = await untilAnswered<boolean>(async () => {
    let failure = undefined as CallFailure | undefined
    const ok = await createPresentation(presentation, { signal, onFailure: reply => (failure = reply) })
    if (failure?.isTemporary && !isDelayed) {
      isDelayed = true
      onDelayed()
    }
    return failure ?? { ok: true, data: ok }
  })
  return reply.ok && reply.data
}
