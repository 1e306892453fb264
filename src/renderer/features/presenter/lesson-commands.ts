import type { ProcessMessage } from '@/shared/process-messages'
import type { LiveParams } from '@/store/modules/live'
import { onScopeDispose } from 'vue'

type InstructionTask = Extract<ProcessMessage, { op: 'PublishInstructionTask' }>['data']

/** What the actions bar, the slideshow menu, the remote and the teacher's phone ask of other areas of the lesson page. */
export interface LessonCommands {
  // The status panel, while it is shown
  handleEnter: () => void

  // The actions bar
  handleTurnDanmu: () => void
  handleOpenPost: () => void
  handleRollcall: () => void
  /** "newboard" starts a new board. */
  handleOpenBoard: (type?: string) => void
  /** Asks whether to end the lesson. */
  handleVisibleEnd: () => void

  // The layers of the courseware library and the cloud presentation: each shows the chooser of its open view.
  handleVisibleCollections: () => void
  handleVisibleFileSelector: () => void

  // The meeting
  enableInteractive: () => void
  /** Resolves when the service has answered and the meeting is left. */
  endInteractive: () => Promise<void>
  endShare: () => void

  // The live broadcast
  /** Resolves within 20 s; to nothing if no live can start, and the provider tells the teacher why. */
  getLiveParams: () => Promise<Partial<LiveParams> | undefined>

  // The control of the current slide's problem
  /** Opens the result, or the send page for a problem that has not been sent. */
  handleUnlock: (fromPresenter: boolean) => void
  /** Extends the time. */
  yanshi: (fromPresenter: boolean) => void
  /** Collects the answers. */
  shouti: () => void

  // The lecture companion's layer
  handlePublishInstructionTask: (task: InstructionTask) => void
}

const providers: Partial<LessonCommands>[] = []

/** Offers these commands until the calling component unmounts. */
export function provideLessonCommands(commands: Partial<LessonCommands>): void {
  providers.push(commands)
  onScopeDispose(() => providers.splice(providers.indexOf(commands), 1))
}

/** The command of the newest component that offers it: `lessonCommand('shouti')?.()`. */
export const lessonCommand = <Name extends keyof LessonCommands>(name: Name) =>
  providers.findLast(commands => commands[name])?.[name]
