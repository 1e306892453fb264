/*
 * Takes the add-in's reports of created and changed presentations, announces them to the class and
 * stores the reported record at once. A read from the service follows each stored change and is
 * repeated until it succeeds or a newer read replaces it. A change is announced even if something
 * else is on the projector, but then it does not touch the current presentation.
 */
import { useTimers } from '@/renderer/common/use-timers'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { getPresentation } from '@/renderer/features/slides/presentation-calls'
import type { ExePresentation, FromAddin } from '@/shared/addin-messages'
import { AddinStatusMap, LessonAllStatus } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import type { Presentation } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { useAddinMessages } from '../common/addin/use-addin-messages'

type Change = FromAddin<'presentationcreated' | 'presentationupdated'>

/**
 * The add-in uploads its slides itself. This keeps the store and the class informed of them. The returned function makes
 * a presentation the current one.
 */
export function useAddinPresentation(): (id: Id) => void {
  const { lessonId, send } = useLessonSession()
  const { state, dispatch } = useStore()
  const { after } = useTimers()

  /** Something else is on the projector. */
  const isOvertaken = (id: Id | undefined) =>
    state.visibleAddin
      ? state.addinStatus === AddinStatusMap.SCREENING && !sameId(id, state.presentation?.id)
      : state.visibleLesson

  /** The add-in's record does until the service's has been read, and may have fewer fields. */
  function keep(reported: ExePresentation): void {
    // The deep copy shares no objects with the message, and `slides` becomes an array even if none
    // was reported.
    const presentation = structuredClone({ ...reported, slides: reported.slides ?? [] })
    const id = presentation.presentationId!
    dispatch('setExePresentation', presentation)
    // Reported fields win over those already in the map, and fields that the report lacks are kept
    // from there.
    dispatch('setPresentation', { ...state.presentationMap[id], ...presentation, id })
  }

  function announce(op: Change['op'], presentation: Id, datacompleted: boolean, lessonid = lessonId.value) {
    send(op, { lessonid, presentation, datacompleted, clone: false })
  }

  // The number of the newest read. A waiting repeat that carries an older number gives up, so
  // reads of a former presentation do not go on.
  let changes = 0

  /** Repeated if it fails, or a question that was corrected would keep its old answer. */
  async function readPresentation(id: Id, change = ++changes, pause = 3000): Promise<void> {
    if (await getPresentation(id)) return
    // The repeat keeps its number and doubles the pause up to the limit: 3, 6, 12, then 15
    // seconds.
    after(pause, () => change === changes && void readPresentation(id, change, Math.min(2 * pause, 15_000)))
  }

  function switchPresentation(id: Id): void {
    if (sameId(id, state.presentation?.id)) return
    // A presentation that is not in the map starts without slides, so the switch happens at once
    // and the read can fill it in.
    dispatch('setPresentation', (state.presentationMap[id] as Presentation | undefined) ?? { id, slides: [] })
    void readPresentation(id)
  }

  function onChange({ op, presentation, lessonid, datacompleted }: Change): void {
    const id = presentation.presentationId!
    const isNew = op === 'presentationcreated'
    announce(op, id, datacompleted, lessonid)
    // Its upload has outlasted its show.
    if (isOvertaken(id)) return
    keep(presentation)
    // A new presentation sets this status whatever it was. An update only raises a lower one, so
    // it cannot set the lesson back.
    if (isNew || state.lessonStatus < LessonAllStatus.canStartLesson) {
      dispatch('setLessonStatus', LessonAllStatus.canStartLesson)
    }
    void readPresentation(id)
    if (isNew) void changeLesson({ presentation: id })
  }

  useAddinMessages({
    presentationcreated: onChange,
    presentationupdated: onChange,
    preschanged({ presentationid, lessonid }) {
      announce('presentationupdated', presentationid, true, lessonid)
      // Others are only announced, since reading is needed just for the one in use.
      if (sameId(presentationid, state.presentation?.id)) void readPresentation(presentationid)
    },
    showpresasync({ presentation }) {
      if (!presentation?.presentationId || isOvertaken(presentation.presentationId)) return
      dispatch('setLessonStatus', LessonAllStatus.lessoning)
      keep(presentation)
    },
    slidesupdated({ slides: updates }) {
      if (!state.presentation) return
      const slides = state.presentation.slides.map(slide => {
        const update = updates.find(({ slideId }) => sameId(slideId, slide.id))
        // Only the cover is replaced. Slides without an update stay the same objects, and updates
        // for unknown slides are ignored.
        return update ? { ...slide, cover: update.cover } : slide
      })
      dispatch('setPresentation', { ...state.presentation, slides } as Presentation)
    },
  })

  return switchPresentation
}
