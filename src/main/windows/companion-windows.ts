import type { CompanionOptions, InstructionRoute } from '@/shared/channels/companion'
import { screen, type BrowserWindow, type BrowserWindowConstructorOptions } from '@/shell'
import { lumo } from '../lumo'
import { commandListBounds, companionBounds, foldedCompanionBounds, taskListBounds } from './companion-bounds'
import { keepSecondClick } from './mouse-through'
import { returnFocusToShow } from './slide-show'
import { mainDisplay, placeWindow, queueUntilReady, windowModule, type WindowModule } from './window-module'

const look: BrowserWindowConstructorOptions = {
  frame: false,
  transparent: true,
  backgroundColor: '#00000000',
  hasShadow: false,
  skipTaskbar: true,
  autoHideMenuBar: true,
  maximizable: false,
  fullscreenable: false,
}

const workArea = () => mainDisplay().workArea

type QueuedWindow<Options extends object = object> = ReturnType<typeof queueUntilReady<WindowModule<Options>>>

const companion: QueuedWindow<CompanionOptions> = queueUntilReady(
  windowModule<CompanionOptions>({
    name: 'lecture-assistant',
    key: 'lecture-assistant',
    level: 'screen-saver',
    appears: 'inactive',
    devTools: 'CommandOrControl+Shift+k',
    window: ({ fold }) => ({
      ...look,
      ...(fold ? foldedCompanionBounds(workArea()) : companionBounds(workArea())),
      title: 'Vesko',
      // It listens and speaks while it is folded or covered.
      webPreferences: { backgroundThrottling: false },
    }),
    address: ({ title }) => ({
      page: 'lecture-assistant',
      route: 'lecture-assistant',
      ...(title && { query: { title } }),
    }),
    initEvent(win, options) {
      win.on('close', event => {
        if (lumo.willQuitApp) return
        // The teacher has pressed Alt+F4, but the lesson goes on.
        event.preventDefault()
        foldCompanion()
      })
      win.webContents.on('render-process-gone', () => setTimeout(() => reopenAfterCrash(win, options), 1000))
      // An unfold that never arrived must not reach the next lesson's companion.
      return () => void companion.discard()
    },
  }),
)

const showCompanion = companion.show

/** The lecture companion. Folded, it is too small to see, but its page keeps working. */
export const lectureAssistantWindow = Object.assign(companion, {
  /** Opens the window, or folds or unfolds it. */
  show({ fold = true, title }: CompanionOptions = {}): void {
    if (!companion.win) {
      showCompanion({ fold, title })
      if (!fold) companion.sendWhenReady('assistant-toggle-fold', { fold })
      return
    }
    showCompanion()
    if (fold) lectureAssistantWindow.setMinimize()
    else lectureAssistantWindow.setNormalBounds()
  },

  setNormalBounds(): void {
    const { win } = companion
    if (!win) return
    placeWindow(win, companionBounds(workArea()))
    companion.sendWhenReady('assistant-toggle-fold', { fold: false })
    win.setAlwaysOnTop(true, 'screen-saver')
    // The teacher has clicked to open the chat. What is typed now would turn the slides.
    win.focus()
  },

  setMinimize(): void {
    if (!companion.win) return
    placeWindow(companion.win, foldedCompanionBounds(workArea()))
    companion.sendWhenReady('assistant-toggle-fold', { fold: true })
  },
})

function reopenAfterCrash(crashed: BrowserWindow, options: Partial<CompanionOptions>): void {
  if (companion.win !== crashed || lumo.willQuitApp) return
  const fold = crashed.getBounds().width <= foldedCompanionBounds(workArea()).width
  companion.destroy()
  lectureAssistantWindow.show({ ...options, fold })
}

let router: InstructionRoute = 'instruction'

/** Beside the companion for its commands, in its place for the study tasks. */
function placeInstruction({ makeRoom = false } = {}) {
  const { win } = companion
  if (router === 'instruction-task' || !win) return taskListBounds(workArea())
  const beside = win.getBounds()
  const { bounds, moved } = commandListBounds(beside, screen.getDisplayMatching(beside).workArea)
  if (makeRoom && moved) placeWindow(win, moved)
  return bounds
}

const instruction: QueuedWindow = queueUntilReady(
  windowModule({
    name: 'instruction',
    key: 'instruction',
    closesOnCrash: true,
    level: 'screen-saver',
    appears: 'inactive',
    devTools: 'CommandOrControl+Shift+I',
    window: () => ({ ...look, ...placeInstruction({ makeRoom: true }), minWidth: 480, title: '快捷指令' }),
    address: () => ({ page: 'instruction', route: router }),
    initEvent() {
      lumo.main.send('assistant-instruction-open', true)
      return () => {
        instruction.discard()
        lumo.main.send('assistant-instruction-open', false)
      }
    },
  }),
)

const showInstruction = instruction.show

/** The companion's quick commands, or the lesson's AI study tasks. */
export const instructionWindow = Object.assign(instruction, {
  isOpenOn: (route: InstructionRoute) => instruction.win !== undefined && router === route,

  show({ router: route = 'instruction' }: { router?: InstructionRoute } = {}): void {
    const isOpen = instruction.win !== undefined
    if (isOpen && route !== router) {
      instruction.sendWhenReady('message-from-process', { op: 'routeTo', data: { router: route } })
    }
    router = route
    showInstruction()
    if (isOpen && instruction.win) placeWindow(instruction.win, placeInstruction())
  },
})

/** Its quick commands open again with it. */
export function foldCompanion(): void {
  const hadFocus = companion.win?.isFocused() || instruction.win?.isFocused()
  keepSecondClick()
  lectureAssistantWindow.setMinimize()
  if (instruction.win) {
    instruction.destroy()
    lumo.visibleInstruction = true
  }
  if (hadFocus) returnFocusToShow()
}

/** Closes the companion and what belongs to it. */
export function closeCompanion(): void {
  companion.destroy()
  instruction.destroy()
  lumo.visibleInstruction = false
}
