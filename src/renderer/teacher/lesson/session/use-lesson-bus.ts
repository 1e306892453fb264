import { bridge } from '@/renderer/common/bridge'
import type { BusMessages } from '@/renderer/common/bus-messages'
import { eventBus } from '@/renderer/common/event-bus'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useOpenPage } from '@/renderer/features/lesson/use-open-page'
import { lessonCommand } from '@/renderer/features/presenter/lesson-commands'
import { currentSource } from '@/renderer/features/slides/presentation-source'
import { AddinStatusMap } from '@/shared/constants'
import type { ProcessMessage } from '@/shared/process-messages'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'
import { useRouter } from 'vue-router'

/** Carries out what other parts of this window, and other windows, ask of the lesson page. */
export function useLessonBus(): void {
  const { state } = useStore()
  const router = useRouter()
  const openPage = useOpenPage()

  function execCommandForLesson({ command, val }: BusMessages['LESSON']): void {
    if (command === 'LECTURE_ASSISTANT_AGENT_CONFIG' && val) void changeLesson({ agentConfig: val })
    if (command === 'ASSISTANT_SPEECH_CTRL_COMMAND' && val.key === 'Next') currentSource()?.next()
    if (command === 'ASSISTANT_SPEECH_CTRL_COMMAND' && val.key === 'Prev') currentSource()?.prev()
    if (command === 'ROUTER_CHANGE') void router.push(val)
    if (command === 'SHOW_MAIN_WIN' && state.isWin7 && state.addinStatus === AddinStatusMap.SCREENING) {
      bridge.send('show-inactive-main-win')
    }
  }

  function onProcessMessage({ op, data }: ProcessMessage): void {
    if (op === 'PublishInstructionTask') lessonCommand('handlePublishInstructionTask')?.(data)
    if (op === 'CheckInstructionTaskDetail') openPage(data)
  }

  onScopeDispose(eventBus.on('LESSON', execCommandForLesson))
  onScopeDispose(bridge.on('message-from-process', onProcessMessage))
}
