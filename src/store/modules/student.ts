import type { Id } from '@/shared/records/id'
import { type CardChanges, type StreamDefinitions, type TimelineCard } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'
import { setters } from '../setters'

/** The client taking part in a lesson as a student. */
export interface StudentState {
  /** The timeline, and the index of the card shown. */
  cards: TimelineCard[]
  slideIndex: number
  /** The slide, problem or blackboard that the class is shown. */
  currSlide: TimelineCard | null
  /** Cards that pop up over the slide: one that stays until it is done, one that can be closed, a toast. */
  cannotbeclosedMsg: TimelineCard | null
  canbeclosedMsg: TimelineCard | null
  toastMsg: TimelineCard | null
  hasPPT: boolean
  /** Slides that have come since the student last looked at the newest card. */
  activityNum: number
  isRendered: boolean
  /** The student has joined the lesson's video, and the join succeeded. */
  hasJoined: boolean
  joinSuccess: boolean
  /** The service's type of the live stream; 0 for none. */
  liveType: number
  /** Address that is played, and the addresses of the chosen definition. Two keys: mind the spelling. */
  liveURL: string
  liveurl: { hls: string; flv: string } | null
  playState: 0 | 1
  videoFullscreen: boolean
  layoutSize: { maxWidth?: number; maxHeight?: number }
  /** Version of the teacher's add-in, compared as a number. */
  addinversion: number | string
  /** The panel at the right. */
  rightType: '' | 'subject' | 'blank' | 'tougao' | 'evaluation'
  liveId: Id
  /** The last stroke on the teacher's blackboard, or that it was cleared. */
  boardMsg: TimelineEntry<'draw' | 'board'> | null
  /** A teacher or collaborator of the lesson who only observes. */
  observerMode: boolean
  /** The next change of `slideIndex` follows the teacher, so the video stays full screen. */
  isAutoJump: boolean
  hasTXMeeting: boolean
  invitationLink: string
  hasDefinition: boolean
  definitionData: StreamDefinitions | null
  currDefinition: number
}

export const studentState = (): StudentState => ({
  cards: [],
  slideIndex: 0,
  currSlide: null,
  cannotbeclosedMsg: null,
  canbeclosedMsg: null,
  toastMsg: null,
  hasPPT: false,
  activityNum: 0,
  isRendered: false,
  hasJoined: false,
  joinSuccess: false,
  liveType: 0,
  liveURL: '',
  liveurl: null,
  playState: 0,
  videoFullscreen: false,
  layoutSize: {},
  addinversion: 5,
  rightType: '',
  liveId: '',
  boardMsg: null,
  observerMode: false,
  isAutoJump: false,
  hasTXMeeting: false,
  invitationLink: '',
  hasDefinition: false,
  definitionData: null,
  currDefinition: 0,
})

export const studentMutations = {
  ...setters<StudentState>()({
    'student/setCards': 'cards',
    'student/setSlideIndex': 'slideIndex',
    'student/setCurrSlide': 'currSlide',
    'student/setCannotbeclosedMsg': 'cannotbeclosedMsg',
    'student/setCanbeclosedMsg': 'canbeclosedMsg',
    'student/setToastMsg': 'toastMsg',
    'student/setHasPPT': 'hasPPT',
    'student/setActivityNum': 'activityNum',
    'student/setIsRendered': 'isRendered',
    'student/setHasJoined': 'hasJoined',
    'student/setJoinSuccess': 'joinSuccess',
    'student/setLiveType': 'liveType',
    'student/setLiveURL': 'liveURL',
    'student/setLiveurl': 'liveurl',
    'student/setPlayState': 'playState',
    'student/setVideoFullscreen': 'videoFullscreen',
    'student/setLayoutSize': 'layoutSize',
    'student/setAddinversion': 'addinversion',
    'student/setRightType': 'rightType',
    'student/setLiveId': 'liveId',
    'student/setBoardMsg': 'boardMsg',
    'student/setObserverMode': 'observerMode',
    'student/setIsAutoJump': 'isAutoJump',
    'student/setHasTXMeeting': 'hasTXMeeting',
    'student/setInvitationLink': 'invitationLink',
    'student/setHasDefinition': 'hasDefinition',
    'student/setDefinitionData': 'definitionData',
    'student/setCurrDefinition': 'currDefinition',
  }),
  /** Known cards keep their identity, and the selection its card. If that is gone, it passes to the `successor`. */
  'student/placeCards'(
    state: StudentState,
    { cards, successor }: { cards: TimelineCard[]; successor: number },
  ) {
    const selected = state.cards[state.slideIndex]
    state.cards = cards
    state.cards.forEach((card, index) => (card.index = index))
    const isThere = (card: TimelineCard | null) => card && state.cards[card.index] === card
    if (selected) state.slideIndex = isThere(selected) ? selected.index : Math.max(0, successor)
    for (const field of ['currSlide', 'cannotbeclosedMsg', 'canbeclosedMsg'] as const) {
      if (!isThere(state[field])) state[field] = null
    }
  },
  /** Does nothing if the card has been removed. */
  'student/updateCard'(state: StudentState, { key, changes }: { key: string; changes: CardChanges }) {
    Object.assign(state.cards.find(card => card.key === key) ?? {}, changes)
  },
  'student/stuReset'(state: StudentState) {
    Object.assign(state, studentState())
  },
}
