import { problemIdOf, type Slide } from '@/shared/records/presentation'
import { CardType, type SlideCard, type TimelineCard } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'
import { isMarked, TagType } from '../marks'
import { fieldsOf, type CardFields, type TimelineRecords } from './card-fields'
import { failedCovers, getSlideData, sizeOf } from './slide-data'

/** A card before it has its place in the store's list. */
export type ComputedCard<Card = TimelineCard> = Card extends unknown ? Omit<Card, 'index'> : never

/** What has only one card, however often it is announced, by the field that names it. */
const subjects: Partial<Record<CardType, string>> = {
  [CardType.PROBLEM]: 'problemID',
  [CardType.QUIZ]: 'quiz',
  [CardType.RED_PACKET]: 'redpacketID',
  [CardType.GROUP]: 'groupid',
  [CardType.REVIEW]: 'reviewid',
  [CardType.BOARD]: 'boardid',
}
export const cardKey = (type: CardType, subject: unknown) => `${type}:${subject}`

/**
 * The lesson's cards, oldest first. They follow from the entries and from the records of what these name, so everybody
 * has the same, whenever they came. `showing` is the card that the class is shown, and `latest` the one to which the
 * last entry leads.
 */
export function computeTimeline(records: TimelineRecords) {
  const cards = new Map<string, ComputedCard>()
  /** Long lessons return to the same slides, so each is looked for only once. */
  const found = new Map<string, Slide>()
  const visits = new Map<Slide, ComputedCard<SlideCard>[]>()
  /** The slide or question on the class screen, and the blackboard that covers it. */
  let shown: ComputedCard | undefined
  let board: ComputedCard | undefined
  let latest: ComputedCard | undefined
  /** The last card in the list. */
  let newest: ComputedCard | undefined
  let slidesSize = sizeOf()

  /** What is announced again keeps its place and its time. */
  function add<Fields extends CardFields>(signature: string, event: TimelineEntry, fields: Fields) {
    const subject = subjects[fields.type]
    const key = subject ? cardKey(fields.type, fields[subject as keyof Fields]) : signature
    const known = cards.get(key)
    if (known) return Object.assign(known, fields, { event })
    const card = { ...fields, key, event, time: event.dt }
    newest = card as ComputedCard
    cards.set(key, newest)
    return card
  }

  /** A slide that was left before its builds were complete can be seen. */
  function hideAnimationMask(): void {
    if (shown?.type === CardType.SLIDE && shown.animation === 1) shown.animation = 0
  }

  function addMessage(signature: string, event: TimelineEntry<'event'>): undefined {
    const { title, code } = event
    if (code === 'LESSON_FINISH') hideAnimationMask()
    if (title || code) add(signature, event, { type: CardType.MESSAGE, oriMessage: title || code! })
  }

  /** A question's slide has no card of its own. */
  function addPPT(signature: string, event: TimelineEntry<'slide'>): ComputedCard | undefined {
    const { sid, si: pageIndex, pres: presentationid, dt, step, total } = event
    const presentation = records.presentationMap.get(String(presentationid))
    const place = `${presentationid} ${sid} ${pageIndex}`
    const slide = found.get(place) ?? getSlideData(presentation?.slides, pageIndex, sid)
    if (slide) found.set(place, slide)
    slidesSize = sizeOf(presentation)
    const code = failedCovers.get(slide?.cover ?? '')
    if (!slide || !(slide.cover || slide.problem)) return undefined
    if (code && !slide.problem) return addMessage(signature, { type: 'event', code, title: code, dt })

    const earlier = visits.get(slide) ?? []
    visits.set(slide, earlier)
    const fields = {
      type: CardType.SLIDE,
      ...{ sid, slideID: slide.id, pageIndex, presentationid, src: slide.cover, ...slidesSize },
      hasQuestion: isMarked(records.marks, 0, TagType.doubt, slide.id),
      hasStore: isMarked(records.marks, 0, TagType.collect, slide.id),
    }
    const last = earlier.at(-1)
    // It is announced again after the blackboard, after an outage, and when slides before it were added or deleted.
    if (last && last === shown && (last.event as typeof event).step === step)
      return Object.assign(last, fields, { event })
    hideAnimationMask()
    if (slide.problem) return cards.get(cardKey(CardType.PROBLEM, problemIdOf(slide)))

    function append(animation: 0 | 1 | 2) {
      const card = add(signature, event, { ...fields, animation })
      earlier.push(card)
      return card
    }
    const [first] = earlier
    if (!(total > 0)) return append(0)
    if (step >= 0 && step < total) return append(first ? 0 : 1)
    if (step !== -1 && step !== total) return undefined
    if (!first) return append(2)
    const complete = earlier.find(({ animation }) => animation === 2)
    const [oldest] = cards.values()
    Object.assign(first, fields, { event, animation: 2 })
    return complete && complete !== oldest && complete !== newest ? append(2) : last
  }

  /** Returns the card to which the entry leads. */
  function build(signature: string, event: TimelineEntry): ComputedCard | undefined {
    if (event.type === 'event') return addMessage(signature, event)
    // One that can't be seen yet still closes the blackboard, and the class keeps the slide before.
    if (event.type === 'slide') return addPPT(signature, event) ?? shown
    if (event.type === 'draw') return undefined
    if (event.type === 'board' && event.action !== 'new') {
      if (event.action === 'close') return shown
      return event.action === 'nav' ? cards.get(cardKey(CardType.BOARD, event.boardid)) : undefined
    }
    const fields = fieldsOf(event, records, slidesSize)
    if (!fields) return undefined
    if (event.type === 'problem') hideAnimationMask()
    const { size } = cards
    const card = add(signature, event, fields)
    // A red packet is announced again for each winner, and a board when its teacher's connection was lost.
    return cards.size > size || event.type === 'problem' ? card : undefined
  }

  for (const [signature, event] of records.entries.value) {
    const card = build(signature, event)
    // A grouping that has no place for the student yet is opened only by the student.
    if (!card || ('href' in card && !card.href)) continue
    latest = card
    if (card.type === CardType.BOARD) board = card
    else if (card.type === CardType.SLIDE || card.type === CardType.PROBLEM)
      [shown, board] = [card, undefined]
  }
  return { cards: [...cards.values()], showing: board ?? shown, latest }
}
