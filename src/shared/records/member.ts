import type { Id } from './id'

/** Somebody in the lesson. */
export interface Member {
  /** The identity id, and the same again. */
  id: Id
  uid: Id
  name: string
  avatar?: string
  schoolNumber?: string
  role?: string | number
  /** Has joined the interactive meeting, has camera and microphone on, is speaking. */
  joined: boolean
  video: boolean
  audio: boolean
  active: boolean
  /** Search results only: has checked in. */
  participate?: boolean
}

/** Somebody who can be called. A `Member` is one. */
export interface RollcallStudent {
  /** The identity id, or the user's id if the entry has no other. */
  uid: Id
  /** The user's id. A pick may name either. */
  id?: Id
  name?: string
  /** Shown when `name` is empty. */
  username?: string
  avatar?: string
  /** Two names for the student number. */
  sid?: Id
  schoolNumber?: string
}

/** The student whom the service picked in a roll call, with details from the member lists. */
export interface RollcallPick extends RollcallStudent {
  /** The service's time of the pick, sent back unchanged. */
  dt?: number
}

/** An entry of the check-in list as the lesson socket reports it. */
export interface Signin {
  uid: Id
  name?: string
  nickname?: string
  avatar?: string
  dt?: number
}
