import { sameId, type Id } from '@/shared/records/id'
import { keepOutsideSignIns } from '../cookies'
import { lumo } from '../lumo'
import { aiProblemsWindow } from './ai-problems-window'
import { assistantToolbarWindow } from './assistant-windows'
import {
  exerciseLibWindow,
  problemSideWindow,
  uploadCardsWindow,
  userCardWindow,
  webVideoWindow,
} from './authoring-windows'
import { closeDirector, directorWindow } from './director-windows'
import { livePresetWindow } from './live-windows'

/** They show what belongs to a user, and don't follow the sign-in by themselves. */
const userWindows = [
  livePresetWindow,
  aiProblemsWindow,
  assistantToolbarWindow,
  problemSideWindow,
  exerciseLibWindow,
  webVideoWindow,
  uploadCardsWindow,
  userCardWindow,
]

/** Nobody finds open what another user has left. */
export function followUser(): void {
  /** Whose director may still be open. */
  let owner: Id | undefined
  lumo.store.subscribe(({ type, payload: user }) => {
    if (type !== 'setUser') return
    if (!user) {
      lumo.user = undefined
      for (const window of userWindows) window.close()
      // The next user can open a director before the home page has published who that is.
      if (!directorWindow.win) owner = undefined
      return
    }
    keepOutsideSignIns(user).catch(error => console.error('Outside sign-ins are still there:', error))
    // It outlives an expired sign-in, so that its user can sign in again and save.
    if (directorWindow.win && owner !== undefined && !sameId(owner, user.id)) closeDirector()
    owner = user.id
  })
}
