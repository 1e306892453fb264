/*
 * Bundles the channel registrations of the main process into three groups, each connected by a
 * single call. A group function runs its answer functions one after another and returns at once;
 * it keeps no state and has no guard, so a second call would run the whole group's registrations
 * again. The channels of the shared store belong to none of the groups and have to be connected
 * separately.
 */
import { answerAIAssistant } from './ai-assistant'
import { answerAIProblems } from './ai-problems'
import { answerAuthoring } from './authoring'
import { answerAddinPictures } from './addin-pictures'
import { answerCompanion } from './companion'
import { answerCourseware } from './courseware'
import { answerDanmuWindow } from './danmu-window'
import { answerDevices } from './devices'
import { answerDirector } from './director'
import { answerDirectorRecorder } from './director-recorder'
import { answerHomeWindow } from './home-window'
import { answerInputHook } from './input-hook'
import { answerLessonWindow } from './lesson-window'
import { answerLivePush } from './live-push'
import { answerLiveWindows } from './live-windows'
import { answerLogFiles } from './logs'
import { answerMeeting } from './meeting'
import { answerPermissions } from './permissions'
import { answerOriginFiles, answerRecorder } from './recording'
import { answerScreenTools } from './screen-tools'
import { answerSettings } from './settings'
import { answerSignIn } from './sign-in'
import { answerSystemQuestions } from './system'
import { answerUpdates } from './updates'
import { answerWebLesson } from './web-lesson'
import { answerWindowLayers } from './window-layers'

/** Registers the channels of the home, login and settings pages. */
export function registerIndexIPC(): void {
  answerHomeWindow()
  // Besides its channels this adds a subscriber to the master store, so `lumo.store` must exist
  // before the group is registered.
  answerSettings()
  answerLogFiles()
  answerLiveWindows()
  answerLivePush()
  answerSignIn()
  answerAIAssistant()
  answerAIProblems()
}

/** Registers the channels of a lesson. */
export function registerTeacherIPC(): void {
  answerLessonWindow()
  answerCourseware()
  answerWindowLayers()
  answerInputHook()
  answerDanmuWindow()
  answerDevices()
  answerScreenTools()
  answerRecorder()
  answerOriginFiles()
  answerDirectorRecorder()
  answerAuthoring()
  answerCompanion()
  answerAddinPictures()
  answerMeeting()
  answerPermissions()
  answerSystemQuestions()
  // Has an effect at registration already: it loads the updater and starts the clean-up after an
  // update.
  answerUpdates()
}

/** Registers the channels of the windows that open from the home page. */
export function lazyRegisterModule(): void {
  answerWebLesson()
  answerDirector()
}
