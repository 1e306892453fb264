import { serviceNow } from '@/renderer/common/service-time'
import type { LessonGroup } from '@/shared/endpoints/student-lesson'
import type { Id } from '@/shared/records/id'
import { CardType, type CardChanges, type TimelineCard } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'
import { useStore } from '@/store'
import { shallowRef, toRaw, triggerRef, watch } from 'vue'
import type { StudentLesson } from '../student-lesson'
import { cardKey, computeTimeline, type ComputedCard } from './compute-timeline'
import { mergeEntries, newKey } from './merge-entries'

const offers: CardType[] = [CardType.RED_PACKET, CardType.POST, CardType.ANSWER, CardType.ANALYSIS]
const teamTasks: CardType[] = [CardType.GROUP, CardType.REVIEW]

/** Keeps the store's `cards` as the lesson's entries and records make them, and announces what is new. */
export function studentTimelineMixin(lesson: StudentLesson) {
  const { state, dispatch } = useStore()
  const { student } = state
  const showing = shallowRef<TimelineCard>()
  const latest = shallowRef<TimelineCard>()
  /** The cards as they were computed last. What has been changed on them since stays. */
  let computed = new Map<string, ComputedCard>()
  let hasHistory = false

  /** The history doesn't tell which papers, groupings and reviews are over. */
  const asksStudent = ({ type }: ComputedCard) =>
    type === CardType.PROBLEM ||
    (hasHistory && (type === CardType.QUIZ || (teamTasks.includes(type) && !student.observerMode)))

  function updateKnown(card: ComputedCard): void {
    const before = computed.get(card.key) ?? card
    const changes = Object.entries(card).filter(([name, value]) => value !== before[name as 'key'])
    if (changes.length > 0)
      dispatch('student/updateCard', { key: card.key, changes: Object.fromEntries(changes) as CardChanges })
  }

  /** Returns the cards that are new. */
  function build(): TimelineCard[] {
    const timeline = computeTimeline({ ...lesson, addinversion: Number(student.addinversion) })
    const { cards } = timeline
    cards.forEach(updateKnown)
    const known = new Map(toRaw(student.cards).map(card => [card.key, card]))
    const placed = cards.map(
      (card, index) => known.get(card.key) ?? { ...card, index, isUnseen: asksStudent(card) },
    )
    const successor = cards.indexOf((timeline.showing ?? timeline.latest)!)
    if (placed.length !== known.size || placed.some((card, n) => card !== toRaw(student.cards)[n]))
      dispatch('student/placeCards', { cards: placed as TimelineCard[], successor })
    computed = new Map(cards.map(card => [card.key, card]))
    showing.value = student.cards[cards.indexOf(timeline.showing!)] as TimelineCard
    latest.value = student.cards[cards.indexOf(timeline.latest!)] as TimelineCard

    const added = placed.flatMap((card, n) => (known.has(card.key) ? [] : (student.cards[n] as TimelineCard)))
    for (const card of added) {
      if (card.event?.type === 'event' && card.event.code === 'LIVE_ON') lesson.isLive.value = true
      if (card.type !== CardType.PROBLEM) continue
      const asked = lesson.problemMap.get(String(card.problemID))!
      if (hasHistory) asked.end ??= card.limit > 0 ? card.time! + card.limit * 1000 : Infinity
      // It may have been extended or collected since.
      if (!card.isComplete) lesson.startTiming({ problemID: card.problemID!, msgid: 1 })
    }
    return added
  }

  /** `pushed` is the entry that has just come on its own. */
  function update(pushed?: string): void {
    if (!hasHistory) return
    const before = showing.value
    const added = build()
    for (const card of added) {
      if (card.key === pushed && card.type === CardType.MESSAGE) dispatch('student/setToastMsg', card)
      if (offers.includes(card.type)) dispatch('student/setCanbeclosedMsg', card)
      if (card.isUnseen && card.type !== CardType.PROBLEM) dispatch('student/setCannotbeclosedMsg', card)
    }
    const card = showing.value
    if (!card || card === before) return
    const slides = added.filter(({ type }) => type === CardType.SLIDE)
    dispatch('student/setActivityNum', student.activityNum + slides.length)
    if (added.includes(card)) lesson.newCards.add(card.key)
    else lesson.newCards.delete(card.key)
    if ('src' in card && card.src) new Image().src = card.src // so that the page finds it in the cache
    dispatch('student/setCannotbeclosedMsg', card)
  }
  watch(lesson.marks, () => update())

  function setTimeline(entries: TimelineEntry[]): void {
    const list = new Map<string, TimelineEntry>()
    for (const entry of entries) list.set(newKey(entry, list), entry)
    lesson.entries.value = mergeEntries(lesson.entries.value, list)
    if (entries.some(({ type }) => type !== 'event')) dispatch('student/setHasPPT', true)
    update()
  }

  /** A push is always something new. The list can have thousands of strokes, so it is not copied for each. */
  function addEntry(entry: TimelineEntry): void {
    if (entry.type === 'draw' || (entry.type === 'board' && entry.action === 'clear'))
      dispatch('student/setBoardMsg', entry)
    const key = newKey(entry, lesson.entries.value)
    lesson.entries.value.set(key, entry)
    triggerRef(lesson.entries)
    if (entry.type !== 'event') dispatch('student/setHasPPT', true)
    // A stroke changes no card.
    if (entry.type !== 'draw') update(key)
  }

  function changeGroup(groupid: Id, changes: Partial<LessonGroup>): void {
    const known = lesson.groupMap.get(String(groupid))
    const group = { group_id: groupid, group_name: '', group_type: 0, deleted: false } as const
    lesson.groupMap.set(String(groupid), { ...group, ...known, ...changes })
    update()
  }

  return {
    showing,
    latest,
    update,
    setTimeline,
    addEntry,
    /** Builds the history, which is not announced. Returns whether it was the first one. */
    begin(): boolean {
      const isFirst = !hasHistory
      if (isFirst) build()
      hasHistory = true
      return isFirst
    },
    announce: (code: string) => addEntry({ type: 'event', code, title: '', dt: serviceNow() }),
    cancelGroup: (groupid: Id) => changeGroup(groupid, { deleted: true }),
    finishGroup: (groupid: Id, team_id?: Id) => changeGroup(groupid, { team_id }),
    /** The teacher has collected it. */
    finishPaper: (quiz: Id) =>
      dispatch('student/updateCard', { key: cardKey(CardType.QUIZ, quiz), changes: { isUnseen: false } }),
  }
}

export type StudentTimeline = ReturnType<typeof studentTimelineMixin>
