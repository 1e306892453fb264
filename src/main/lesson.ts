import { setTimeout as pause } from 'node:timers/promises'
import { isFfmpegRunning } from './ffmpeg'
import { lumo } from './lumo'
import { directorLessonWindow } from './windows/director-windows'

/** Whether the teacher is presenting or attending a lesson, or about to enter one. */
export const isInLesson = (): boolean =>
  lumo.store.state.lesson !== null ||
  ['teacher', 'student'].includes(lumo.main.mode) ||
  lumo.windows.oldwebview !== undefined ||
  directorLessonWindow.win !== undefined

/** Resolves once no lesson is running and no recording is being converted. Rejects when `signal` aborts. */
export async function lessonEnd(signal?: AbortSignal): Promise<void> {
  while (isInLesson() || isFfmpegRunning()) await pause(1000, undefined, { signal })
}
