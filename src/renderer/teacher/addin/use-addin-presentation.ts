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

/** The add-in uploads its slides itself. This keeps the store and the class informed of them. */
export function useAddinPresentation(): void {
  const { lessonId, send } = useLessonSession()
  const { state, dispatch } = useStore()
  const { after } = useTimers()

  function keep(presentation: ExePresentation): void {
    dispatch('setExePresentation', structuredClone({ ...presentation, slides: presentation.slides ?? [] }))
  }

  function announce(op: Change['op'], presentation: Id, datacompleted: boolean, lessonid = lessonId.value) {
    send(op, { lessonid, presentation, datacompleted, clone: false })
  }

  let changes = 0

  /** Repeated if it fails, or a question that was corrected would keep its old answer. */
  async function readPresentation(id: Id, change = ++changes, pause = 3000): Promise<void> {
    if (await getPresentation(id)) return
    after(pause, () => change === changes && void readPresentation(id, change, Math.min(2 * pause, 15_000)))
  }

  function onChange({ op, presentation, lessonid, datacompleted }: Change): void {
    const id = presentation.presentationId!
    const isNew = op === 'presentationcreated'
    // An earlier show's upload must not replace the presentation that is on the screen.
    const isOther = state.addinStatus === AddinStatusMap.SCREENING && !sameId(id, state.lesson?.presentation)
    if (isOther && !isNew) return announce(op, id, datacompleted, lessonid)
    keep(presentation)
    announce(op, id, datacompleted, lessonid)
    // Its upload has outlasted its show, and something else is being taught.
    if (state.visibleLesson && !state.visibleAddin) return
    if (isNew || state.lessonStatus < LessonAllStatus.canStartLesson) {
      dispatch('setLessonStatus', LessonAllStatus.canStartLesson)
    }
    void readPresentation(id)
    if (isNew) void changeLesson({ presentation: id })
  }

  useAddinMessages({
    presentationcreated: onChange,
    presentationupdated: onChange,
    preschanged: ({ presentationid, lessonid }) =>
      announce('presentationupdated', presentationid, true, lessonid),
    showpresasync({ presentation }) {
      if (!presentation?.presentationId) return
      dispatch('setLessonStatus', LessonAllStatus.lessoning)
      keep(presentation)
    },
    slidesupdated({ slides: updates }) {
      if (!state.presentation) return
      const slides = state.presentation.slides.map(slide => {
        const update = updates.find(({ slideId }) => sameId(slideId, slide.id))
        return update ? { ...slide, cover: update.cover } : slide
      })
      dispatch('setPresentation', { ...state.presentation, slides } as Presentation)
    },
  })
}
