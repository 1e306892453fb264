import { API } from '@/renderer/common/api'
import { callService, CallFailure, type CallResult } from '@/renderer/common/call-service'
import { sleep } from '@/renderer/common/common-utils'
import { untilAnswered, whileWanted } from '@/renderer/common/until-answered'
import type { RequestOf } from '@/shared/endpoints'
import type { StartedLesson } from '@/shared/endpoints/director-lessons'
import { wakeLesson } from './wake-lesson'

/** How long the teacher waits for the service's answer. */
const startTimeout = 15_000
/** A slow service begins the lesson all the same, which then has to be ended. */
const latestAnswer = 30_000

type Scheme = RequestOf<'POST', '/api/v3/live/caster/start'>

export interface StartSteps {
  /** Resolves to undefined if something could not be saved. */
  save: () => Promise<Scheme | undefined>
  /** Resolves to false if the editor was left meanwhile. */
  goOnAir: (scheme: Scheme, lesson: StartedLesson) => Promise<boolean>
}

const unsettled = new Set<DirectorStart>()

/** Calls off a start that is under way. Resolves when none has left a class in a lesson that nobody teaches. */
export const callOffStarts = () => Promise.all([...unsettled].map(start => start.callOff()))

/** One start of a scheme's lesson: in the end the lesson is on air, or over. */
export class DirectorStart {
  private settled: Promise<unknown> = Promise.resolve()
  private readonly callingOff = new AbortController()
  private liveCasterId?: number
  /** What the service is still working on. */
  private call: Promise<unknown> = Promise.resolve()
  private ending?: Promise<unknown>

  /** Once the lesson is on air, it stays there. */
  callOff(): Promise<unknown> {
    this.callingOff.abort()
    return this.settled
  }

  /** Resolves to the failure that the teacher has to be told. */
  run(steps: StartSteps): Promise<CallFailure | undefined> {
    unsettled.add(this)
    const started = this.start(steps)
    this.settled = Promise.allSettled([started])
      .then(() => this.ending)
      .then(() => unsettled.delete(this))
    return started
  }

  private async start({ save, goOnAir }: StartSteps): Promise<CallFailure | undefined> {
    const { signal } = this.callingOff
    const scheme = await save()
    if (!scheme || signal.aborted) return undefined
    await this.replaceOthers(scheme.liveCasterId)
    const config = { params: { allowInteractive: 1 }, timeout: latestAnswer }
    const answer = callService('POST', API.director.start_director, scheme, config)
    this.call = answer
    const reply = await Promise.race([answer, sleep(startTimeout).then(() => new CallFailure('timeout'))])
    if (reply.ok && (await this.wake(reply.data, scheme.title)) && (await goOnAir(scheme, reply.data)))
      return undefined

    if (!reply.ok) console.error('start_director error:', reply)
    this.ending = this.end(answer)
    if (signal.aborted) return undefined
    return reply.ok ? new CallFailure('unreachable') : reply
  }

  /** The service ends a class's lesson when another starts, so a late answer to an earlier call would end this one. */
  private async replaceOthers(liveCasterId: number): Promise<void> {
    const others = [...unsettled].filter(start => start !== this)
    this.liveCasterId = liveCasterId
    for (const other of others) if (other.liveCasterId === liveCasterId) unsettled.delete(other)
    await Promise.all(others.map(({ call }) => call))
  }

  private async wake(lesson: StartedLesson, title: string): Promise<boolean> {
    const { signal } = this.callingOff
    for (const delay of [0, 1000, 3000]) {
      await sleep(delay)
      if (signal.aborted) return false
      if (await wakeLesson(lesson, title, signal)) return !signal.aborted
    }
    return false
  }

  private async end(answer: Promise<CallResult<StartedLesson>>): Promise<void> {
    const reply = await answer
    const liveCasterId = this.liveCasterId!
    const isWanted = () => unsettled.has(this)
    // If only the answer was lost, the lesson has begun.
    const mayHaveBegun = reply.ok || reply.isTemporary
    if (!mayHaveBegun || !isWanted()) return
    await untilAnswered(() => {
      const call = callService('POST', API.director.end_director, { liveCasterId }, { timeout: 10_000 })
      this.call = call
      return call
    }, whileWanted(isWanted))
  }
}
