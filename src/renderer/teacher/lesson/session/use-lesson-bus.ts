/*
 * Connects two sources of requests to the lesson page: the event bus for the 'LESSON' target, and
 * messages from other processes. Each handler passes its request on to the lesson's data, the
 * slides, the router or a lesson command.
 */
import { bridge } from '@/renderer/common/bridge'
import { eventBus } from '@/renderer/common/event-bus'
import { onProcessMessages } from '@/renderer/common/process-messages'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useOpenPage } from '@/renderer/features/lesson/use-open-page'
import { lessonCommand } from '@/renderer/features/presenter/lesson-commands'
import { currentSource } from '@/renderer/features/slides/presentation-source'
import { AddinStatusMap } from '@/shared/constants'
import { useStore } from '@/store'
import { useRouter } from 'vue-router'

/** Carries out what other parts of this window, and other windows, ask of the lesson page. */
export function useLessonBus(): void {
  const { state } = useStore()
  const router = useRouter()
  const openPage = useOpenPage()

  eventBus.handle('LESSON', {
    LECTURE_ASSISTANT_AGENT_CONFIG: agentConfig => void (agentConfig && changeLesson({ agentConfig })),
    ASSISTANT_SPEECH_CTRL_COMMAND({ key }) {
      // The source is looked up at each command, so the key acts on the presentation that is
      // current then, and does nothing without one.
      if (key === 'Next') currentSource()?.next()
      if (key === 'Prev') currentSource()?.prev()
    },
    ROUTER_CHANGE: to => void router.push(to),
    SHOW_MAIN_WIN() {
      if (state.isWin7 && state.addinStatus === AddinStatusMap.SCREENING)
        bridge.send('show-inactive-main-win')
    },
  })
  onProcessMessages<'main'>({
    // Looked up when the task arrives; while no such command is registered, the task is dropped.
    PublishInstructionTask: task => lessonCommand('handlePublishInstructionTask')?.(task),
    CheckInstructionTaskDetail: openPage,
  })
}
