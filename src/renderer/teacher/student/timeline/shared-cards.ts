/*
 * Turns red packets, posts, answers, remarks and shared pictures into timeline cards in the given
 * list. Most builders hand their fields to `offer`, which drops repeats of a replay and announces
 * a live card through the store. Pictures take their own way through `addPicture`, which drops
 * repeats too but announces nothing. Cards are found again by type and subject, so a builder must
 * pass the same id or address each time.
 */
import { foreignPicture } from '@/renderer/common/foreign-picture'
import type { Id } from '@/shared/records/id'
import { CardType, type ScreenshotCard, type SharedBoardCard } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'
import { useStore } from '@/store'
import type { StudentLesson } from '../student-lesson'
import type { CardList, NewCard, Origin } from './card-list'
import { sizeOf } from './slide-cards'

type Share<Cat> = TimelineEntry<'share'> & { cat: Cat }

/** The builders of the cards for what the teacher hands out. */
export function sharedCards(list: CardList, { presentationMap, presentationID, problemMap }: StudentLesson) {
  const { dispatch } = useStore()

  // Only a replay looks for an earlier card. With another origin, post 6 coming twice is appended
  // twice.
  function offer(subject: Id, fields: NewCard, origin: Origin): void {
    if (origin === 'replay' && list.find(fields.type, subject)) return
    const card = list.append(subject, fields)
    if (origin === 'live') dispatch('student/setCanbeclosedMsg', card)
  }

  // A later entry for the same packet changes only `event` and `length`, and is not announced
  // again. Without `detail` the length is 0.
  function addHongbao(event: TimelineEntry<'redpacket' | 'updateredpacket'>, origin: Origin): void {
    const { redpacket: redpacketID, count, total, detail = [], dt: time } = event
    const { length } = detail
    const existing = list.find(CardType.RED_PACKET, redpacketID)
    if (existing) return list.update(existing, { event, length })
    offer(redpacketID, { type: CardType.RED_PACKET, redpacketID, count, total, length, time, event }, origin)
  }

  function addSubmission(event: TimelineEntry<'post'> | Share<'post'>, origin: Origin): void {
    const { postid, anon, dt: time } = event
    offer(postid, { type: CardType.POST, postid, anon, time, event }, origin)
  }

  function addSubjective(event: Share<'subjective'>, origin: Origin): void {
    const { pid, spid, anon, dt: time } = event
    offer(spid, { type: CardType.ANSWER, pid, spid, anon, time, event }, origin)
  }

  // The map's keys are strings, so id 3 is looked up as '3'. A remark on a problem that is not in
  // the map gets no card.
  function addAnalysis(event: TimelineEntry<'remark'>, origin: Origin): void {
    const { prob: problemID, dt: time } = event
    const entry = problemMap.get(String(problemID))
    if (!entry) return
    const page = { pageIndex: entry.index, pageURL: '/student/analysis/' }
    offer(
      problemID,
      { type: CardType.ANALYSIS, remark: { ...event }, problemID, ...page, time, event },
      origin,
    )
  }

  /** It has the size of the slides until it has loaded. */
  function addPicture(
    address: string,
    fields: NewCard<ScreenshotCard | SharedBoardCard>,
    origin: Origin,
  ): void {
    // The converted address is the card's subject, so the search must use it too, not the one in
    // the entry.
    const src = foreignPicture(address, 'full')
    if (origin === 'replay' && list.find(fields.type, src)) return
    const size = sizeOf(presentationMap.get(String(presentationID.value)))
    const card = list.append(src, { ...fields, ...size, src })
    const image = new Image()
    // A picture that fails to load leaves the card with the size of the slides.
    image.onload = () => list.update(card, { Width: image.naturalWidth, Height: image.naturalHeight })
    image.src = src
  }

  function addCapture(event: Share<'capture' | 'board'>, origin: Origin): void {
    const { cat, url, dt: time } = event
    addPicture(url, { type: CardType.SCREENSHOT, cat, url, time, event }, origin)
  }

  function addBoard(event: Share<'capture' | 'board'>, origin: Origin): void {
    addPicture(event.url, { type: CardType.SHARED_BOARD, board: { ...event }, time: event.dt, event }, origin)
  }

  return { addHongbao, addSubmission, addSubjective, addAnalysis, addCapture, addBoard }
}
