import type { sceneStatusMap } from '@/shared/constants'
import { setters } from '../setters'

/** What the presenter remote and the keyboard act on. */
export interface PresenterState {
  /** The page in front; keys go to the page whose own scene equals it. */
  scene: sceneStatusMap
  /** The remote's focus in the waiting room: 0 none, 1 the QR code, 2 the start button. */
  focusOrder: number
  /** The menu over the slide show and its selected item. */
  menuVisible: boolean
  menuIndex: number
  /** Hints for a presenter remote are shown. */
  visiblePresenter: boolean
  /** The add-in was asked to bring its window to the front and has not answered. */
  activated: boolean
  /** The current page is shown small over the slide show. */
  isSmallWindow: boolean
}

export const presenterState = (): PresenterState => ({
  scene: 0,
  focusOrder: 0,
  menuVisible: false,
  menuIndex: 0,
  visiblePresenter: false,
  activated: false,
  isSmallWindow: false,
})

export const presenterMutations = setters<PresenterState>()({
  setScene: 'scene',
  setFocusOrder: 'focusOrder',
  setMenuVisible: 'menuVisible',
  setMenuIndex: 'menuIndex',
  setVisiblePresenter: 'visiblePresenter',
  setActivated: 'activated',
  setIsSmallWindow: 'isSmallWindow',
})
