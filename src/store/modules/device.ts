import type { PaperImage, PenMember } from '@/shared/records/board'
import type { Id } from '@/shared/records/id'
import type { SlideProblem } from '@/shared/records/problem'
import { setters } from '../setters'

/** The lesson's digital pens. */
export interface DeviceState {
  /** Students with a connected pen first. */
  allMembers: PenMember[]
  penUserList: PenMember[]
  currProblem: (SlideProblem & { id?: Id }) | null
  problemId: Id | null
  canvasScale: number
  lineWidth: number
  fillStyle: string
  fullScreen: boolean
  /** Printed pages behind the strokes, by the page's address. */
  imagesMap: Record<string, PaperImage>
  /** How the students' boards are arranged, by problem id. */
  problemConfig: Record<string, ProblemView>
}

export interface ProblemView {
  /** Index of the selected student in `allMembers`. */
  activeIndex: number
  comparedMembers: PenMember[]
  enableCompare: boolean
  controlMember: PenMember | null
  /** Rows and columns of the grid. */
  layout: [number, number]
  /** Pages that each pen has written on, by its serial. */
  memberPageSerialMap: Record<string, string[]>
  showAnswerOptions: boolean
}

export const deviceState = (): DeviceState => ({
  allMembers: [],
  penUserList: [],
  currProblem: null,
  problemId: null,
  canvasScale: 0.5,
  lineWidth: 1,
  fillStyle: 'black',
  fullScreen: false,
  imagesMap: {},
  problemConfig: {},
})

export const problemView = (): ProblemView => ({
  activeIndex: 0,
  comparedMembers: [],
  enableCompare: false,
  controlMember: null,
  layout: [1, 1],
  memberPageSerialMap: {},
  showAnswerOptions: false,
})

/** Sets a field of the current problem's view, in a new map so that its readers see the change. */
const viewSetter =
  <K extends keyof ProblemView>(field: K) =>
  (state: DeviceState, value: ProblemView[K]) => {
    const view = state.problemId ? state.problemConfig[state.problemId] : undefined
    if (!view) return
    view[field] = value
    state.problemConfig = { ...state.problemConfig }
  }

export const deviceMutations = {
  ...setters<DeviceState>()({
    'device/setAllMembers': 'allMembers',
    'device/setPenUserList': 'penUserList',
    'device/setCurrProblem': 'currProblem',
    'device/setCanvasScale': 'canvasScale',
    'device/setLineWidth': 'lineWidth',
    'device/setFillStyle': 'fillStyle',
    'device/setFullScreen': 'fullScreen',
    'device/setImagesMap': 'imagesMap',
  }),
  /** Reopening a problem restores its boards' arrangement. */
  'device/setProblemId'(state: DeviceState, id?: Id | null) {
    state.problemId = id ?? null
    if (id) state.problemConfig[id] ??= problemView()
  },
  'device/setActiveIndex': viewSetter('activeIndex'),
  'device/setComparedMembers': viewSetter('comparedMembers'),
  'device/setEnableCompare': viewSetter('enableCompare'),
  'device/setControlMember': viewSetter('controlMember'),
  'device/setLayout': viewSetter('layout'),
  'device/setMemberPageSerialMap': viewSetter('memberPageSerialMap'),
  'device/setShowAnswerOptions': viewSetter('showAnswerOptions'),
}
