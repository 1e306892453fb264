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
  // The presentation program's
  | 'start-show'
  | 'enter-show'
  | 'next'
  | 'prev'
  | 'go-to'
  | 'end-show'
  | 'use-display'

export interface ButtonOptions {
  /** For "go-to": the slide, counted from 1. */
  to?: number
  /** For "switch-server". */
  configindex?: number
  /** For "use-display": the display of the next show, counted from 0. */
  display?: number
}

/**
 * - `begun`: the client has not answered yet.
 * - `uploading`, `ready`: the class is in the waiting room.
 * - `running`: every slide is reported.
 */
export type ShowStage = 'begun' | 'uploading' | 'ready' | 'running'

export interface AddinState {
  title: string
  /** Each slide's number of build steps. */
  steps: number[]
  /** The client's main window has answered the hello. */
  linked: boolean
  userName?: string
  configindex: number
  lessonId?: string
  /** The client has left a lesson that goes on. */
  canResume: boolean
  presentationId?: string
  slideIds: string[]
  /** Counted from 1. */
  slide: number
  step: number
  show?: { stage: ShowStage; isBlack: boolean }
  display: number
  displays: number
  /** What the client has said about itself. */
  settings: { lang?: string; shareddesktop?: boolean; slidenavinterval?: number }
  /** The last failure, for the status line. */
  error?: string
}
