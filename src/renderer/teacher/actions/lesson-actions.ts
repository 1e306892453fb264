/*
 * Builds one reactive object out of the composables behind the actions bar and shares it down the
 * component tree. A component calls provideLessonActions in its setup; it and its descendants then
 * get that same object from useLessonActions. Some handlers are also passed on singly, to the
 * lesson commands and the voice commands, so each route runs the same function.
 */
import { useBarMenus } from '@/renderer/features/actions-bar/use-bar-menus'
import { provideLessonCommands } from '@/renderer/features/presenter/lesson-commands'
import { injectLocal, provideLocal } from '@vueuse/core'
import { reactive, type InjectionKey } from 'vue'
import { useClassroomActions } from './use-classroom-actions'
import { useCourseware } from './use-courseware'
import { useDanmuSwitch } from './use-danmu-switch'
import { useLeavingActions } from './use-leaving-actions'
import { useLiveActions } from './use-live-actions'
import { useMeetingActions } from './use-meeting-actions'
import { useReminder } from './use-reminder'
import { useTxMeet } from './use-tx-meet'
import { useVoiceCommands } from './use-voice-commands'

function createLessonActions() {
  // Unwraps the refs inside the composables' results: readers write courseware.visibleInput,
  // without `.value`.
  return reactive({
    menus: useBarMenus({
      visibleMoreCourseware: { click: 150, blur: 400 },
      visibleInteractive: { click: 200, blur: 350 },
      visibleLiveOptions: { click: 0, blur: 350 },
      visibleMore: { click: 200, blur: 350 },
      visibleControl: { click: 0, blur: 0 },
    }),
    classroom: useClassroomActions(),
    courseware: useCourseware(),
    danmu: useDanmuSwitch(),
    leaving: useLeavingActions(),
    live: useLiveActions(),
    meeting: useMeetingActions(),
    reminder: useReminder(),
    txMeet: useTxMeet(),
  })
}

/** The state and the commands behind the actions bar, by subject. */
type LessonActions = ReturnType<typeof createLessonActions>

const key: InjectionKey<LessonActions> = Symbol('lesson actions')

export function provideLessonActions(): LessonActions {
  const actions = createLessonActions()
  const { handleTurnDanmu } = actions.danmu
  const { handleOpenPost, handleRollcall, handleOpenBoard } = actions.classroom
  const { handleVisibleEnd } = actions.leaving
  // Unlike Vue's own provide, this also lets the providing component itself inject the actions.
  provideLocal(key, actions)
  provideLessonCommands({
    handleTurnDanmu,
    handleOpenPost,
    handleRollcall,
    handleOpenBoard,
    handleVisibleEnd,
  })
  useVoiceCommands({ handleRollcall, handleTurnDanmu })
  return actions
}

/**
 * Needs provideLessonActions to have run in this component or an ancestor; otherwise the result is
 * undefined, whatever the type says.
 */
export const useLessonActions = (): LessonActions => injectLocal(key)!
