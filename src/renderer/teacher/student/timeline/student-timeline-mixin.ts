import { serviceNow } from '@/renderer/common/service-time'
import { CardType } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'
import { useStore } from '@/store'
import type { StudentLesson } from '../student-lesson'
import { activityCards } from './activity-cards'
import { boardCards } from './board-cards'
import { createCardList, type Origin } from './card-list'
import { signatureOf } from './read-entry'
import { sharedCards } from './shared-cards'
import { slideCards } from './slide-cards'

/** Turns timeline entries into the store's `cards`. */
export function studentTimelineMixin(lesson: StudentLesson) {
  const { dispatch } = useStore()
  const list = createCardList()
  const slides = slideCards(list, lesson, announce)
  const activities = activityCards(list, lesson)
  const shared = sharedCards(list, lesson)
  const boards = boardCards(list, lesson)
  /** The entries that have been built. The service sends the whole list again after every reconnect. */
  const seen = new Set<string>()
  /** The codes of the messages that came without the service's event. A later list can bring it. */
  const withoutEvent: string[] = []

  function announce(code: string): void {
    withoutEvent.push(code)
    addMessage({ type: 'event', code, title: code, dt: serviceNow() }, 'live')
  }

  function addMessage(event: TimelineEntry<'event'>, origin: Origin): void {
    const { title: oriMessage = '', code, dt: time } = event
    if (!oriMessage && !code) return
    if (origin === 'replay' && list.find(CardType.MESSAGE, oriMessage)) return
    if (code === 'LIVE_ON') lesson.isLive.value = true
    if (code === 'LESSON_FINISH') slides.endLesson()
    const card = list.append(oriMessage, { type: CardType.MESSAGE, oriMessage, time, event })
    if (origin === 'live') dispatch('student/setToastMsg', card)
  }

  function build(entry: TimelineEntry, origin: Origin): void {
    switch (entry.type) {
      case 'event':
        return addMessage(entry, origin)
      case 'slide':
        return slides.addPPT(entry, origin)
      case 'problem':
        return slides.addProblem(entry, origin)
      case 'quiz':
        return activities.addPaper(entry, origin)
      case 'group':
        return activities.launchGroup(entry, origin)
      case 'review':
        return activities.launchReview(entry, origin)
      case 'redpacket':
      case 'updateredpacket':
        return shared.addHongbao(entry, origin)
      case 'remark':
        return shared.addAnalysis(entry, origin)
      case 'post':
        return shared.addSubmission(entry, origin)
      case 'share':
        if (entry.cat === 'post') return shared.addSubmission(entry, origin)
        if (entry.cat === 'subjective') return shared.addSubjective(entry, origin)
        return entry.cat === 'board' ? shared.addBoard(entry, origin) : shared.addCapture(entry, origin)
      case 'draw':
        return boards.setBoardline(entry, origin)
      case 'board':
        if (entry.action === 'new') boards.setBoardInfo(entry, origin)
        if (entry.action === 'nav') boards.returnToBoard(entry, origin)
        if (entry.action === 'clear') boards.clearBoard(entry, origin)
        if (entry.action === 'autosave') boards.setBoardCover(entry, origin)
    }
  }

  function addEntry(entry: TimelineEntry, origin: Origin = 'live'): void {
    seen.add(signatureOf(entry))
    build(entry, origin)
  }

  function isNew(entry: TimelineEntry): boolean {
    const signature = signatureOf(entry)
    if (seen.has(signature)) return false
    const place = entry.type === 'event' && entry.code ? withoutEvent.indexOf(entry.code) : -1
    if (place < 0) return true
    withoutEvent.splice(place, 1)
    seen.add(signature)
    return false
  }

  /** Builds the entries that are new; a replay goes through all that are no events. Returns whether any was new. */
  function setTimeline(entries: TimelineEntry[], origin: Origin = 'list'): boolean {
    const unseen = entries.filter(isNew)
    const toBuild =
      origin === 'replay'
        ? entries.filter(entry => entry.type !== 'event' || unseen.includes(entry))
        : withoutLateAutosaves(unseen, entries)
    for (const entry of toBuild) addEntry(entry, origin)
    return unseen.length > 0
  }

  /** Autosaves are not pushed. One that is older than a stroke or a clear that was built would undo it. */
  function withoutLateAutosaves(unseen: TimelineEntry[], entries: TimelineEntry[]): TimelineEntry[] {
    const lastBuilt = entries.findLastIndex(entry => seen.has(signatureOf(entry)))
    const past = new Set(entries.slice(0, lastBuilt + 1))
    return unseen.filter(entry => !(entry.type === 'board' && entry.action === 'autosave' && past.has(entry)))
  }

  const { finishPaper, cancelGroup, finishGroup } = activities
  const { closeBoard } = boards
  const { showing } = list
  return { showing, announce, addEntry, setTimeline, closeBoard, finishPaper, cancelGroup, finishGroup }
}

export type StudentTimeline = ReturnType<typeof studentTimelineMixin>
