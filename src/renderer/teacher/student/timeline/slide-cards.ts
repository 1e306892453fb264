import { ProblemType } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import type { Presentation, Slide } from '@/shared/records/presentation'
import { CardType, type SlideCard, type TimelineCard } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'
import { useStore } from '@/store'
import type { StudentLesson } from '../student-lesson'
import type { CardList, Origin } from './card-list'
import { signatureOf } from './read-entry'

/** The `cover` of a slide whose picture could not be made, and the message that is shown instead. */
const failedCovers = new Map([
  ['lumo://error/upload-error', 'SLIDE_UPLOAD_FAILED'],
  ['lumo://error/export-error', 'SLIDE_EXPORT_FAILED'],
])

const answeringPages: Partial<Record<number, string>> = {
  [ProblemType.ShortAnswer]: '/student/subjective/',
  [ProblemType.FillBlank]: '/student/blank/',
}

/** The slide with this id or, without an id, the one at the page number. */
export function getSlideData(slides: Slide[] = [], page?: number, sid?: Id): Slide | undefined {
  return Number(sid) > 0 ? slides.find(({ id }) => sameId(id, sid)) : slides[Number(page) - 1]
}

export const sizeOf = ({ width = 960, height = 540 }: Partial<Presentation> = {}) => ({
  Width: width,
  Height: height,
  rate: width / height,
})

/** So that the page finds it in the cache. The history's pictures load when they scroll into view. */
function preload(src: string | undefined, origin: Origin): void {
  if (src && origin === 'live') new Image().src = src
}

/** The builders of slide and problem cards. `report` adds a message card by its code. */
export function slideCards(
  list: CardList,
  { presentationMap, problemMap }: StudentLesson,
  report: (code: string) => void,
) {
  const { state, dispatch } = useStore()
  /** The one card that hides its slide, because the teacher has not shown all of it yet. */
  let masked: SlideCard | undefined

  /** The slide that the teacher has turned to before its picture was uploaded, or a question that is not read yet. */
  let awaited: TimelineEntry<'slide' | 'problem'> | undefined
  /** The replay that brings it announces it, or the student would stay behind. */
  const originOf = (event: TimelineEntry<'slide' | 'problem'>, from: Origin): Origin =>
    awaited && signatureOf(awaited) === signatureOf(event) && (!hasMovedOn(event.dt) || isOnSlideOf(event))
      ? 'live'
      : from

  /** The question's own slide, which can be announced after it, is all that has come since. */
  function isOnSlideOf({ type, sid }: TimelineEntry<'slide' | 'problem'>): boolean {
    const card = list.showing.value
    return type === 'problem' && card?.type === CardType.SLIDE && sameId(card.sid, sid)
  }

  /** The class screen shows something that came after `dt`. */
  const hasMovedOn = (dt: number) => Number(list.showing.value?.time) > dt

  function hideAnimationMask(): void {
    if (masked?.animation === 1) list.update(masked, { animation: 0 })
    masked = undefined
  }

  /** Add-ins before 1.1 send problems that the presentation does not list. */
  const filterProblem = (slides: Slide[], prob?: Id) =>
    Number(state.student.addinversion) < 1.1 ||
    !prob ||
    slides.some(({ problem }) => sameId(problem?.problemId, prob))

  function addPPT(event: TimelineEntry<'slide'>, from: Origin): void {
    const { sid, si, pres, dt, step, total } = event
    const origin = originOf(event, from)
    const presentation = presentationMap.get(String(pres))
    const slide = getSlideData(presentation?.slides, si, sid)
    const isOfQuestion = awaited?.type === 'problem' && sameId(awaited.sid, sid)
    if (origin === 'live' && !isOfQuestion) awaited = slide?.cover ? undefined : event
    if (!slide?.cover || slide.problem) return
    const subject = `${pres}:${slide.id ?? si}`
    const earlier = list.cardsOf(CardType.SLIDE, subject)
    const [existing] = earlier
    const failure = failedCovers.get(slide.cover)
    const marks = { hasQuestion: slide.question === 1, hasStore: slide.store === 1 }
    // The marks may not have been readable before.
    if (origin === 'replay' && existing) return earlier.forEach(card => list.update(card, marks))
    if (origin === 'replay' && (failure || total > 0)) return
    if (failure) return report(failure)

    const fields = {
      sid,
      pageIndex: si,
      presentationid: pres,
      time: dt,
      event,
      slideID: slide.id,
      src: slide.cover,
      ...sizeOf(presentation),
      ...marks,
    }
    const append = (animation: SlideCard['animation']) =>
      list.append(subject, { type: CardType.SLIDE, ...fields, animation })
    preload(slide.cover, origin)

    function completeAnimation(): TimelineCard {
      if (!existing) return append(2)
      const completed = earlier.find(({ animation }) => animation === 2)?.index ?? 0
      list.update(existing, { ...fields, animation: 2 })
      if (completed > 0 && completed < state.student.cards.length - 1) return append(2)
      return (list.showing.value = earlier.at(-1)!)
    }

    // The picture of an earlier slide has come late.
    const later = origin === 'replay' && hasMovedOn(dt) ? list.showing.value : undefined
    if (!later) hideAnimationMask()
    let card: TimelineCard
    if (!(total > 0)) card = append(0)
    else if (step === -1 || step === total) card = completeAnimation()
    else if (step >= 0 && step < total) card = masked = append(existing ? 0 : 1)
    else return

    if (later) list.showing.value = later
    if (origin !== 'live') return
    dispatch('student/setActivityNum', state.student.activityNum + 1)
    dispatch('student/setCannotbeclosedMsg', card)
  }

  function addProblem(event: TimelineEntry<'problem'>, from: Origin): void {
    const origin = originOf(event, from)
    const { sid, si, pres, dt, prob, limit, groupid } = event
    const presentation = presentationMap.get(String(pres))
    const slide = getSlideData(presentation?.slides, si, sid)
    if (origin === 'live') awaited = slide?.problem ? undefined : event
    if (!slide || !filterProblem(presentation!.slides, prob)) {
      const gone = list.find(CardType.PROBLEM, prob)
      return gone && list.remove(gone)
    }
    const { problem } = slide
    if (!problem) return
    const cover = slide.cover && failedCovers.has(slide.cover) ? undefined : slide.cover
    const problemID = problem.problemId ?? prob
    preload(cover, origin)

    let card = list.find(CardType.PROBLEM, problemID)
    if (card && !card.cover) {
      list.update(card, { cover, src: cover })
      // The peer review and the analysis show the question from there.
      const entry = problemMap.get(String(problemID))
      if (entry) entry.cover = cover
    }
    if (!card) {
      const { problemType, result, bullets, options, submit, score, body, pollingCount } = problem
      const size = sizeOf(presentation)
      const later = origin === 'replay' && hasMovedOn(dt) ? list.showing.value : undefined
      problemMap.set(String(problemID), { ...slide, cover, problem, Width: size.Width, Height: size.Height })
      if (!later) hideAnimationMask()
      card = list.append(problemID, {
        type: CardType.PROBLEM,
        sid,
        pageIndex: si,
        presentationid: pres,
        time: dt,
        limit,
        groupid,
        event,
        problemID,
        problemType,
        pageURL: answeringPages[problemType ?? 0] ?? '/student/exercise/',
        isComplete: Boolean(result),
        options: bullets?.length ? bullets : options,
        submit,
        score,
        body,
        cover,
        src: cover,
        ...size,
        ...(problemType === ProblemType.Polling && { pollingCount }),
      })
      if (later) list.showing.value = later
    }
    if (origin !== 'live') return
    list.showing.value = card
    dispatch('student/setCannotbeclosedMsg', card)
  }

  return { addPPT, addProblem }
}
