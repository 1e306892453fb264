import type { FromAddin } from '@/shared/addin-messages'
import type { EventEmitter } from 'node:events'

/** What the program's pages and the tests see of it, and the buttons that they press. */

export type Button =
  // The add-in's
  | 'start-lesson'
  | 'resume-lesson'
  | 'end-lesson'
  | 'sign-in'
  | 'sign-out'
  | 'switch-server'
  | 'settings'
  | 'feedback'
  | 'about'
  | 'questions'
  | 'close-questions'
  // The presentation program's
  | 'start-show'
  | 'enter-show'
  | 'next'
  | 'prev'
  | 'go-to'
  | 'end-show'
  | 'use-display'
  | 'assistant'
  /** Selects a text box, or nothing. */
  | 'select-shape'
  | 'insert-slide'
  | 'delete-slide'
  | 'move-slide'
  | 'paste-slide'
  // On macOS only
  | 'duplicate-slide'
  | 'change-slide'
  | 'undo-delete'
  | 'save-as'
  // On macOS only: the add-in's pages
  | 'edit-problem'
  | 'library'
  | 'courses'
  | 'web-video'
  | 'upload-deck'
  | 'upload-paper'
  | 'account'
  /** Minimises the edit view, or shows it again. */
  | 'minimize'
  /** The program does not react for a while. */
  | 'freeze'

export interface ButtonOptions {
  /** The open presentation that comes to the front first, counted from 1. The next number opens another one. */
  presentation?: number
  /** For "go-to" and the edits: the slide, counted from 1. */
  to?: number
  /** For "move-slide" and "paste-slide". */
  from?: number
  /** For "paste-slide": the presentation that it comes from. */
  of?: number
  /** For "select-shape". */
  shape?: SelectedShape
  /** The new text for "change-slide", the new name for "save-as". */
  title?: string
  /** For "freeze". */
  milliseconds?: number
  /** For "switch-server". */
  configindex?: number
  /** For "use-display": the display of the next show, counted from 0. */
  display?: number
}

export interface SelectedShape {
  text: string
  /** On the screen, in physical pixels. */
  left: number
  top: number
  right: number
  bottom: number
}

/**
 * - `begun`: the client has not answered yet.
 * - `uploading`, `ready`: the class is in the waiting room.
 * - `running`: every slide is reported.
 */
export type ShowStage = 'begun' | 'uploading' | 'ready' | 'running'

/** An open presentation and its show. */
export interface OpenPresentation {
  title: string
  /** Each slide's number of build steps. */
  steps: number[]
  presentationId?: string
  slideIds: string[]
  /** Counted from 1. */
  slide: number
  step: number
  show?: { stage: ShowStage; isBlack: boolean }
  /** Of its show, counted from 0. */
  display: number
}

/** The fields of `OpenPresentation` are those of the active one. */
export interface AddinState extends OpenPresentation {
  isMac?: boolean
  /** All that are open, on Windows. */
  presentations?: OpenPresentation[]
  /** Rises when slides are inserted. */
  edition: number
  /** The handle of the client's question window while it is open. */
  questionWindow?: number
  /** The client's main window has answered the hello. */
  linked: boolean
  userName?: string
  configindex: number
  lessonId?: string
  /** The client has left a lesson that goes on. */
  canResume: boolean
  displays: number
  /** What the client has said about itself. */
  settings: { lang?: string; shareddesktop?: boolean; slidenavinterval?: number }
  /** The lesson-prep assistant: who may use it, whether its buttons are on, and its window's handle. */
  assistant: { isAllowed: boolean; hasButtons: boolean; window?: number }
  selectedText?: string
  /** What the client has put on slides, with the slide's number. */
  textBoxes: { slide: number; html: string }[]
  /** The last failure, for the status line. */
  error?: string
}

export interface ProgramEvents {
  change: []
  /** The client asks for the keyboard to go to the show. */
  activate: []
  /** The client asks for one of its windows to be raised. */
  raise: [handle: number]
  /** The client arranges the edit view beside its own window. */
  place: [bounds: { left: number; top: number; width: number; height: number }]
}

/** The program as its windows and calls see it, on either system. */
export interface Program extends EventEmitter<ProgramEvents> {
  readonly state: AddinState
  /** Each slide's pictures in SVG, one for each build step: the active presentation's, or another's, counted from 1. */
  pictures(presentation?: number): string[][]
  /** The origin of the show's display in physical pixels, if there are several. */
  showOrigin: () => { left?: number; top?: number }
  /** The edit view's handle and place, and the displays, in physical pixels. Without windows there are none. */
  editView: () => Partial<FromAddin<'prepassistantwnd'>>
  screens: () => FromAddin<'allscreensbounds'>['screens']
  press(button: Button, options: ButtonOptions): Promise<void>
}
