/*
 * Joins the state slices of this folder into the one flat root state, as a type and as a factory
 * for the starting values. Since the slices share one namespace, mutations of one can read keys of
 * another, as those for presentations do with `lesson`.
 */
import { combine } from '../combine'
import { addinLinkState, type AddinLinkState } from './addin'
import { boardState, type BoardState } from './board'
import { broadcastState, type BroadcastState } from './broadcast'
import { identityState, type IdentityState } from './identity'
import { lessonState, type LessonState } from './lesson'
import { meetingState, type MeetingState } from './meeting'
import { membersState, type MembersState } from './members'
import { presentationsState, type PresentationsState } from './presentations'
import { presenterState, type PresenterState } from './presenter'
import { problemsState, type ProblemsState } from './problems'
import { responsesState, type ResponsesState } from './responses'
import { settingsState, type SettingsState } from './settings'
import { toolsState, type ToolsState } from './tools'
import { windowsState, type WindowsState } from './windows'

/**
 * A key declared by two slices with different types does not compile here. With identical types it
 * would pass unnoticed, so keep the names distinct.
 */
export interface RootState
  extends
    IdentityState,
    WindowsState,
    SettingsState,
    LessonState,
    PresenterState,
    PresentationsState,
    AddinLinkState,
    ProblemsState,
    ResponsesState,
    MembersState,
    MeetingState,
    BroadcastState,
    BoardState,
    ToolsState {}

/**
 * Calls each slice's factory again every time, which `reset` relies on for unused lists and
 * objects. A new slice needs its type above and its call here, and reset.test.ts then asks where
 * its keys belong.
 */
export const rootState = (): RootState =>
  combine(
    identityState(),
    windowsState(),
    settingsState(),
    lessonState(),
    presenterState(),
    presentationsState(),
    addinLinkState(),
    problemsState(),
    responsesState(),
    membersState(),
    meetingState(),
    broadcastState(),
    boardState(),
    toolsState(),
  )
