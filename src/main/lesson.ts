import { setTimeout as pause } from 'node:timers/promises'
import { lumo } from './lumo'

/** A lesson is on that the teacher holds or follows. */
const isInLesson = (): boolean =>
  lumo.store.state.lesson !== null || lumo.main.mode === 'student' || lumo.windows.oldwebview !== undefined

/** What would tear a lesson apart waits for this. Rejects when `signal` calls it off. */
export async function lessonEnd(signal?: AbortSignal): Promise<void> {
  while (isInLesson()) await pause(1000, undefined, { signal })
}
