import { ProblemType } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import type { Presentation, Slide } from '@/shared/records/presentation'
import { CardType, type SlideCard, type TimelineCard } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'
import { useStore } from '@/store'
import type { StudentLesson } from '../student-lesson'
import type { CardList, NewCard, Origin } from './card-list'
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

/**
 * What the announced slide changes. A number is the `animation` of a new card. `complete` finishes the card that is
 * there, and `repeat` also adds one. `earlier` are the slide's cards, `lastIndex` is that of the timeline's last card,
 * both as they were at the entry's time.
 * An entry `isBuilt` once it had its picture: a replay goes through all of them, and adds only what came late.
 */
export function outcomeOf(
  { step, total }: Pick<TimelineEntry<'slide'>, 'step' | 'total'>,
  { cover, problem }: Pick<Slide, 'cover' | 'problem'>,
  earlier: Pick<SlideCard, 'animation' | 'index'>[],
  { origin, isBuilt, lastIndex }: { origin: Origin; isBuilt: boolean; lastIndex: number },
): 'skip' | 'refresh' | 'report' | 'unmask' | 'complete' | 'repeat' | 0 | 1 | 2 {
  if (!cover || problem) return 'skip' // a problem has a card of its own
  if (isBuilt) return 'refresh'
  if (failedCovers.has(cover)) return origin === 'replay' ? 'skip' : 'report'
  if (!(total > 0)) return 0
  if (step >= 0 && step < total) return earlier.length > 0 ? 0 : 1
  if (step !== -1 && step !== total) return 'unmask'
  if (earlier.length === 0) return 2
  const completed = earlier.find(({ animation }) => animation === 2)?.index ?? 0
  return completed > 0 && completed < lastIndex ? 'repeat' : 'complete'
}

/** The builders of slide and problem cards. `report` adds a message card by its code. */
export function slideCards(
  list: CardList,
  { presentationMap, problemMap, startTiming }: StudentLesson,
  report: (code: string) => void,
) {
  const { state, dispatch } = useStore()
  /** The one card that hides its slide, because the teacher has not shown all of it yet. */
  let masked: SlideCard | undefined
  /** The slide entries that had their picture. */
  const built = new Set<string>()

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

  /** The class screen shows something that came after `dt`, or the teacher's slide whose picture is on its way. */
  const hasMovedOn = (dt: number) =>
    Math.max(Number(list.showing.value?.time), turnedAt, awaited?.dt ?? 0) > dt
  let turnedAt = 0

  /** The event's slide, and what its card has from there. */
  function read(event: TimelineEntry<'slide' | 'problem'>) {
    const { sid, si: pageIndex, pres: presentationid, dt: time } = event
    const presentation = presentationMap.get(String(presentationid))
    const slide = getSlideData(presentation?.slides, pageIndex, sid)
    const place = { sid, pageIndex, presentationid, time, event, ...sizeOf(presentation) }
    return { slides: presentation?.slides ?? [], slide, place }
  }

  /** What a replay brings late takes its place among the cards, and leaves the class screen as it is. */
  const isLate = (origin: Origin, dt: number) => origin === 'replay' && hasMovedOn(dt)

  function append<Fields extends NewCard & { time: number }>(origin: Origin, subject: Id, fields: Fields) {
    if (isLate(origin, fields.time)) return list.insert(subject, fields)
    hideAnimationMask()
    return list.append(subject, fields)
  }

  function announce(card: TimelineCard, picture: string | undefined): void {
    if (picture) new Image().src = picture // so that the page finds it in the cache
    dispatch('student/setCannotbeclosedMsg', card)
  }

  /** The teacher turns to the slide of a question that was sent before. Whoever watches the slides follows. */
  function returnTo(question: TimelineCard, { dt }: TimelineEntry<'slide'>, origin: Origin): void {
    if (origin === 'replay' || list.showing.value?.key === question.key) return
    hideAnimationMask()
    turnedAt = dt
    if (origin === 'live') list.showAgain(question)
    else list.showing.value = question
  }

  function hideAnimationMask(): void {
    if (masked?.animation === 1) list.update(masked, { animation: 0 })
    masked = undefined
  }

  /** Nobody can look at the class screen any more, whose last slides may still be uploading. */
  function endLesson(): void {
    hideAnimationMask()
    isOver = true
  }
  let isOver = false

  /** Add-ins before 1.1 send problems that the presentation does not list. */
  const filterProblem = (slides: Slide[], prob?: Id) =>
    Number(state.student.addinversion) < 1.1 ||
    !prob ||
    slides.some(({ problem }) => sameId(problem?.problemId, prob))

  function addPPT(event: TimelineEntry<'slide'>, from: Origin): void {
    const { sid, si, pres } = event
    const origin = originOf(event, from)
    const { slide, place } = read(event)
    const isOfQuestion = awaited?.type === 'problem' && sameId(awaited.sid, sid)
    if (origin !== 'replay' && !isOfQuestion) {
      awaited = slide?.cover ? undefined : event
      turnedAt = event.dt
    }
    if (!slide) return
    const isBuilt = origin === 'replay' && built.has(signatureOf(event))
    if (slide.cover && !failedCovers.has(slide.cover)) built.add(signatureOf(event))
    const question = slide.problem && list.find(CardType.PROBLEM, slide.problem.problemId ?? slide.id!)
    if (question) return returnTo(question, event, from)
    const subject = `${pres}:${slide.id ?? si}`
    const late = isLate(origin, event.dt)
    const isEarlier = ({ time }: TimelineCard) => !late || Number(time) <= event.dt
    const earlier = list.cardsOf(CardType.SLIDE, subject).filter(isEarlier)
    // They may not have been readable before.
    const marks = { hasQuestion: slide.question === 1, hasStore: slide.store === 1 }
    const fields = { ...place, ...marks, slideID: slide.id, src: slide.cover }
    const add = (animation: SlideCard['animation']) =>
      append(origin, subject, { type: CardType.SLIDE, ...fields, animation })

    // Slides before the shown one were added or deleted.
    const shown = earlier.find(({ key }) => key === list.showing.value?.key)
    const isSameStep = (shown?.event as TimelineEntry<'slide'> | undefined)?.step === event.step
    if (origin === 'live' && shown && shown.pageIndex !== si && isSameStep) return list.update(shown, fields)

    let card: SlideCard
    // Not searched for a built entry: a replay can have thousands.
    const lastIndex = isBuilt ? -1 : state.student.cards.findLastIndex(isEarlier)
    const outcome = outcomeOf(event, slide, earlier, { origin, isBuilt, lastIndex })
    switch (outcome) {
      case 'skip':
        return
      case 'refresh':
        return earlier.forEach(one => list.update(one, marks))
      case 'report':
        return report(failedCovers.get(slide.cover!)!)
      case 'unmask':
        return late ? undefined : hideAnimationMask()
      case 'complete':
      case 'repeat':
        if (!late) hideAnimationMask()
        list.update(earlier[0]!, { ...fields, animation: 2 })
        card = outcome === 'complete' ? earlier.at(-1)! : add(2)
        if (!late) list.showing.value = card
        break
      default:
        // The class has seen the rest of a late one.
        card = add((late || isOver) && outcome === 1 ? 0 : outcome)
        if (card.animation === 1) masked = card
    }
    if (origin !== 'live') return
    dispatch('student/setActivityNum', state.student.activityNum + 1)
    announce(card, slide.cover)
  }

  function addProblem(event: TimelineEntry<'problem'>, from: Origin): void {
    const origin = originOf(event, from)
    const { prob, limit, groupid } = event
    const { slides, slide, place } = read(event)
    if (origin === 'live') awaited = slide?.problem ? undefined : event
    if (!slide || !filterProblem(slides, prob)) {
      const gone = list.find(CardType.PROBLEM, prob)
      // Until it is collected, it can still be answered.
      return gone && problemMap.get(String(prob))?.problem.isFinished ? list.remove(gone) : undefined
    }
    const { problem } = slide
    if (!problem) return
    const problemID = problem.problemId ?? prob
    let card = list.find(CardType.PROBLEM, problemID)
    const cover = (failedCovers.has(slide.cover ?? '') ? undefined : slide.cover) || card?.cover
    const { problemType, result, bullets, options, submit, score, body, pollingCount } = problem
    const content = {
      options: bullets?.length ? bullets : options,
      ...{ submit, score, body, cover, src: cover },
      ...(problemType === ProblemType.Polling && { pollingCount }),
    }
    // The picture comes late, or the teacher has corrected the question.
    if (card && (card.cover !== cover || card.body !== body)) {
      list.update(card, content)
      // The peer review and the analysis show the question from there, and the answering pages keep the answer there.
      const entry = problemMap.get(String(problemID))
      if (entry)
        Object.assign(entry, { cover, problem: { ...problem, result: entry.problem.result ?? result } })
    }
    if (!card) {
      const { Width, Height } = place
      const entry = { ...slide, cover, problem, Width, Height }
      // Only the service knows until when an earlier one can be answered.
      const end = limit > 0 ? event.dt + limit * 1000 : Infinity
      problemMap.set(String(problemID), origin === 'live' ? { ...entry, end } : entry)
      if (origin !== 'live' && !result) startTiming({ problemID, msgid: 1 })
      card = append(origin, problemID, {
        type: CardType.PROBLEM,
        ...place,
        limit,
        groupid,
        problemID,
        problemType,
        pageURL: answeringPages[problemType ?? 0] ?? '/student/exercise/',
        isComplete: Boolean(result),
        // The history doesn't tell what was seen, and a question that is still open must not be missed.
        isUnseen: origin === 'live' || !state.student.observerMode,
        ...content,
      })
    }
    if (origin !== 'live') return
    list.showing.value = card
    announce(card, cover)
  }

  return { addPPT, addProblem, endLesson }
}
