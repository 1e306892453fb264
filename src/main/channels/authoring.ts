/*
 * Lets the pages beside a presentation close their windows and reach files, and starts the watch
 * that hides those windows during shows.
 */
import { clearForShow, followShows, restoreAfterShow } from '../authoring'
import { fetchBilibiliPages } from '../bilibili-pages'
import { removeTmpFile, saveExerciseFile } from '../exercise-files'
import { lumo } from '../lumo'
import {
  exerciseLibWindow,
  problemSideWindow,
  uploadCardsWindow,
  userCardWindow,
  webVideoWindow,
} from '../windows/authoring-windows'
import { answer, listen } from './answer'

/** Channels of the pages beside a presentation. */
export function answerAuthoring(): void {
  // Methods are handed over without their object here and below, so they must not depend on this.
  listen('close-problib', exerciseLibWindow.close)
  listen('close-libs', uploadCardsWindow.close)
  listen('close-moocvideo', () => {
    if (problemSideWindow.router !== 'problem') problemSideWindow.close()
  })
  listen('close-webvideo', webVideoWindow.hide)
  listen('close-user', userCardWindow.close)
  // Adds a store subscription with each call, so answerAuthoring should run once.
  followShows()
  listen('covers-presentation', covers => (covers ? clearForShow : restoreAfterShow)('lesson page'))

  answer('is-mac-addin-linked', () => Boolean(lumo.macAddin?.isLinked()))
  answer('save-exercise-file', saveExerciseFile, null)
  answer('delete-exercise-files', removeTmpFile)
  answer('fetch-bilibili-pages', fetchBilibiliPages, [])
}
