import type {
  BusinessCardPair,
  DirectorMember,
  DirectorProgram,
  DirectorSetting,
  DirectorShape,
  DirectorSlide,
  DirectorTemplate,
  ProgramSummary,
  RecordDisk,
  RichtextAttrs,
  TemplateSummary,
} from '@/shared/records/director'
import { copy } from '../copy'
import { setters } from '../setters'

/** The director's pages: scheme editor, station and lesson window. */
export interface DirectorState {
  programs: ProgramSummary[]
  metaTemplates: TemplateSummary[]
  previewTemplateId: number
  /** The scheme being edited or run, its template, its slides. */
  template: DirectorTemplate | null
  program: DirectorProgram | null
  slides: DirectorSlide[]
  canvasScale: number
  /** Height to width of a slide. */
  viewportRatio: number
  slideIndex: number
  /** Index of the slide on air. */
  screenActiveIndex: number
  currSlide: DirectorSlide | null
  activeShapeId: string
  /** Guests' cards made while editing. */
  businessCards: BusinessCardPair[]
  /** A director lesson runs for the scheme's classroom. */
  hasLesson: boolean
  members: DirectorMember[]
  showProgramSaveTip: { show: boolean; autoSave: boolean }
  /** The editor's side panel. */
  toolbarActive: 'classroom' | 'businessCard' | 'text'
  /** The guest whose card is being edited, and the guest previewed on the slide. */
  editedUser: DirectorMember | null
  previewUser: DirectorMember | null
  /** The recorder's picture source is live. */
  recordSourceActive: boolean
  recordDisk: RecordDisk
  setting: DirectorSetting
  /** Position in the undo history, and its length. */
  snapshot: { snapshotCursor: number; snapshotLength: number }
  richtextAttrs: RichtextAttrs | null
  showEditorToolbar: boolean
}

export const directorState = (): DirectorState => ({
  programs: [],
  metaTemplates: [],
  previewTemplateId: 0,
  template: null,
  program: null,
  slides: [],
  canvasScale: 0.95,
  viewportRatio: 0.5625,
  slideIndex: 0,
  screenActiveIndex: 0,
  currSlide: null,
  activeShapeId: '',
  businessCards: [],
  hasLesson: false,
  members: [],
  showProgramSaveTip: { show: false, autoSave: false },
  toolbarActive: 'classroom',
  editedUser: null,
  previewUser: null,
  recordSourceActive: false,
  recordDisk: 'ok',
  setting: {
    mode: 1,
    hasExteralDisplay: false,
    enableExternalDisplay: true,
    location: '',
    transcoding: null,
    transcodings: [],
  },
  snapshot: { snapshotCursor: -1, snapshotLength: 0 },
  richtextAttrs: null,
  showEditorToolbar: true,
})

/** Replaces the current slide's shapes; `currSlide` becomes an independent copy. */
function changeShapes(state: DirectorState, change: (shapes: DirectorShape[]) => DirectorShape[]) {
  const slide = state.slides[state.slideIndex]
  if (!slide) return
  slide.shapes = change(slide.shapes)
  state.currSlide = copy(slide)
}

export const directorMutations = {
  ...setters<DirectorState>()({
    'director/setPrograms': 'programs',
    'director/setMetaTemplates': 'metaTemplates',
    'director/setPreviewTemplateId': 'previewTemplateId',
    'director/setTemplate': 'template',
    'director/setProgram': 'program',
    'director/setCanvasScale': 'canvasScale',
    'director/setViewportRatio': 'viewportRatio',
    'director/setScreenActiveIndex': 'screenActiveIndex',
    'director/setCurrSlide': 'currSlide',
    'director/setActiveShapeId': 'activeShapeId',
    'director/setHasLesson': 'hasLesson',
    'director/setMembers': 'members',
    'director/setProgramSaveTip': 'showProgramSaveTip',
    'director/setToolbarActive': 'toolbarActive',
    'director/setEditedUser': 'editedUser',
    'director/setPreviewUser': 'previewUser',
    'director/setRecordSourceActive': 'recordSourceActive',
    'director/setRecordDisk': 'recordDisk',
    'director/setSnapshot': 'snapshot',
    'director/setRichtextAttrs': 'richtextAttrs',
    'director/setShowEditorToolbar': 'showEditorToolbar',
  }),
  /** Updates the current slide too, unless the list is too short. One past the last slide it is empty. */
  'director/setSlides'(state: DirectorState, slides: DirectorSlide[]) {
    state.slides = slides
    if (slides.length >= state.slideIndex) state.currSlide = state.slides[state.slideIndex] ?? null
  },
  /** Changes the list in this window only, and therefore at once. */
  'director/applySlides'(state: DirectorState, slides: DirectorSlide[]) {
    state.slides = slides
    state.currSlide = state.slides[state.slideIndex] ?? null
  },
  'director/setSlideIndex'(state: DirectorState, index: number) {
    state.slideIndex = index
    state.currSlide = state.slides[index] ?? state.currSlide
  },
  'director/updateShape'(state: DirectorState, { id, props }: { id: string; props: Partial<DirectorShape> }) {
    changeShapes(state, shapes => shapes.map(shape => (shape.id === id ? { ...shape, ...props } : shape)))
  },
  'director/deleteShape'(state: DirectorState, id: string) {
    changeShapes(state, shapes => shapes.filter(shape => shape.id !== id))
  },
  'director/updateSlideTitle'(state: DirectorState, { index, title }: { index: number; title: string }) {
    const slide = state.slides[index]
    if (!slide) return
    slide.title = title
    state.currSlide = slide
  },
  'director/addBusinessCard'(state: DirectorState, card?: BusinessCardPair | null) {
    if (card) state.businessCards.push(card)
  },
  /** Changes the given settings and keeps the others. */
  'director/setSetting'(state: DirectorState, changes: Partial<DirectorSetting>) {
    state.setting = { ...state.setting, ...changes }
  },
}
