import type { FromAddin, FromMacAddin, ToAddin, ToMacAddin } from '@/shared/addin-messages'
import { SlideStatus, type AddinStatusMap } from '@/shared/constants'
import {
  numberSlides,
  type AddinProblem,
  type AddinRect,
  type AddinSlide,
  type AddinSlideKey,
  type AddinState,
} from '@/shared/records/addin'
import { sameId, type Id } from '@/shared/records/id'
import { setters } from '../setters'
import { presentationsState, type PresentationsState } from './presentations'

export interface AddinLinkState {
  /** State of the link with the presentation add-in. */
  addinStatus: AddinStatusMap
  /** The lesson is taught over the add-in's slide show. */
  visibleAddin: boolean
  hasAddin: number | false
  /** Last messages from the add-in and for it. To miss none, subscribe to the mutations. */
  addinMsg: FromAddin | null
  addinReceiveMsg: ToAddin | null
  macAddinMsg: FromMacAddin | null
  macAddinReceiveMsg: ToMacAddin | null
  addinRect: AddinRect | null
  /** Fields are absent after it was cleared. */
  addin: Partial<AddinState>
  /** Open in the problem editor on macOS. */
  problem: AddinProblem | null
}

export const addinLinkState = (): AddinLinkState => ({
  addinStatus: 0,
  visibleAddin: false,
  hasAddin: false,
  addinMsg: null,
  addinReceiveMsg: null,
  macAddinMsg: null,
  macAddinReceiveMsg: null,
  addinRect: null,
  addin: {
    installStatus: -1,
    installHistory: [],
    status: 0,
    localPath: '',
    pageSetup: null,
    token: null,
    slides: [],
    operations: {},
    libs: {},
    next: null,
  },
  problem: null,
})

/** Undefined too if another presentation shows by now. */
const findAddinSlide = ({ addin }: AddinLinkState, { deck, pptSlideId }: AddinSlideKey) =>
  addin.slides?.find(slide => slide.deck === deck && sameId(slide.pptSlideId, pptSlideId))

export const addinLinkMutations = {
  ...setters<AddinLinkState>()({
    setAddinStatus: 'addinStatus',
    setVisibleAddin: 'visibleAddin',
    setAddinMsg: 'addinMsg',
    setAddinRect: 'addinRect',
    setMacAddinMsg: 'macAddinMsg',
    sendMacAddinMsg: 'macAddinReceiveMsg',
    setProblem: 'problem',
  }),
  setHasAddin(state: AddinLinkState, connected: boolean | number | string) {
    state.hasAddin = Number(connected) || 0
  },
  /** The main process sends every one of these to the add-in. */
  sendAddinMsg(state: AddinLinkState, message?: ToAddin | null) {
    if (message) state.addinReceiveMsg = message
  },
  /** Changes the given fields and keeps the others; no payload clears them all. */
  setAddin(state: AddinLinkState, changes?: Partial<AddinState> | null) {
    if (changes) Object.assign(state.addin, changes)
    else state.addin = {}
  },
  /**
   * Changes these slides. The main process and the lesson page change the list at the same
   * time, so neither may write it back whole.
   */
  changeAddinSlides(state: AddinLinkState, changes: (Partial<AddinSlide> & AddinSlideKey)[]) {
    for (const change of changes) {
      const slide = findAddinSlide(state, change)
      if (slide) Object.assign(slide, change)
    }
  },
  /** The service has these pictures. A slide that has a newer one by now still has to be sent. */
  setAddinSlidesSent(state: AddinLinkState, sent: (Pick<AddinSlide, 'key'> & AddinSlideKey)[]) {
    for (const { key, ...id } of sent) {
      const slide = findAddinSlide(state, id)
      if (slide?.status === SlideStatus.UPLOADED && slide.key === key)
        slide.status = SlideStatus.UPDATEPRESENTATION
    }
  },
  removeAddinSlides(state: AddinLinkState, ids: Id[]) {
    const slides = state.addin.slides ?? []
    state.addin.slides = numberSlides(slides.filter(slide => !ids.some(id => sameId(id, slide.pptSlideId))))
  },
  /** With a status other than 0 the add-in stays linked, and its presentations open. */
  resetAddin(
    state: AddinLinkState & Pick<PresentationsState, 'allPresentation' | 'presentation'>,
    status?: AddinStatusMap | null,
  ) {
    state.addinStatus = status || 0
    if (!status) {
      state.addinMsg = null
      state.allPresentation = presentationsState().allPresentation
    }
    state.presentation = null
  },
}
