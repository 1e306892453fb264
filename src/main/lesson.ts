import { lumo } from './lumo'

/** A lesson is on that the teacher holds or follows. */
const isInLesson = (): boolean =>
  lumo.store.state.lesson !== null || lumo.main.mode === 'student' || lumo.windows.oldwebview !== undefined

/** For what would tear a lesson apart: at once when there is none, else when it has ended. */
export function afterLesson(step: () => void): void {
  if (!isInLesson()) return step()
  const waiting = setInterval(() => {
    if (isInLesson()) return
    clearInterval(waiting)
    step()
  }, 1000)
}
