import { eventBus } from '@/renderer/common/event-bus'
import type { LessonCommands } from '@/renderer/features/presenter/lesson-commands'
import { useToast } from '@/renderer/ui/use-toast'
import { useStore } from '@/store'
import { refAutoReset } from '@vueuse/core'
import { danmuStatusText } from './use-danmu-switch'

// The lecture companion has a key for each phrase.
const rollCallKeys = [
  'EnableRollCall',
  'EnableRollCall2',
  'OpenRollCall',
  'OpenRollCall2',
  'OpenRollCall3',
  'OpenRollCall4',
]
const danmuOnKeys = ['OpenDanmaku', 'OpenDanmaku2', 'OpenDanmaku3', 'OpenDanmaku4']
const danmuOffKeys = ['CloseDanmaku', 'CloseDanmaku2']

/** Opens the roll call and switches danmu when the teacher says so. */
export function useVoiceCommands(commands: Pick<LessonCommands, 'handleRollcall' | 'handleTurnDanmu'>): void {
  const { state } = useStore()
  const toast = useToast()
  /** A roll call that was opened by voice starts drawing when it is ready. */
  const openedByVoice = refAutoReset(false, 2000)

  function switchDanmu(isOn: boolean): void {
    if (state.danmuStatus === isOn) toast({ message: danmuStatusText(isOn), type: 'success' })
    else commands.handleTurnDanmu()
  }

  function obey(key: string): void {
    if (danmuOnKeys.includes(key)) switchDanmu(true)
    else if (danmuOffKeys.includes(key)) switchDanmu(false)
    else if (rollCallKeys.includes(key)) {
      openedByVoice.value = true
      commands.handleRollcall()
    }
  }

  function handleRollCallReady(canRolling: boolean): void {
    if (!openedByVoice.value) return
    openedByVoice.value = false
    if (canRolling)
      eventBus.emit('LESSON', { command: 'ASSISTANT_SPEECH_CTRL_COMMAND', val: { key: 'Start' } })
  }

  eventBus.handle('LESSON', {
    ASSISTANT_SPEECH_CTRL_COMMAND: ({ key }) => obey(key),
    ROLL_CALL_READY: ({ canRolling }) => handleRollCallReady(canRolling),
  })
}
