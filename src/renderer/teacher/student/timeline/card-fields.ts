/*
 * Derives what a card shows from one timeline entry and the lesson's record maps, without changing
 * either. The entry's type chooses the branch, and the caller adds the key, event and time to the
 * result. Since the maps are read afresh on each call, an entry that gives undefined now can give
 * a card later, once its problem is known. Completion, links and marks likewise come from the
 * records at the time of the call.
 */
import { foreignPicture } from '@/renderer/common/foreign-picture'
import { ProblemType } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import { problemIdOf } from '@/shared/records/presentation'
import { CardType, type TimelineCard } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'
import { isMarked, TagType } from '../marks'
import type { StudentLesson } from '../student-lesson'
import { getSlideData, sizeOf } from './slide-data'

/** The lesson's entries, and the records of what they name. */
export type TimelineRecords = StudentLesson & { addinversion: number }

/** What a card shows, without its place in the timeline. */
export type CardFields<Card = TimelineCard> = Card extends unknown
  ? Omit<Card, 'key' | 'index' | 'event' | 'time'>
  : never

/**
 * `computeTimeline` deals with messages, slides and strokes before it calls `fieldsOf`, so they
 * need no branch here.
 */
type PlainEntry = Exclude<TimelineEntry, { type: 'event' | 'slide' | 'draw' }>

/**
 * Problem types that are not listed open the general exercise page.
 */
const answeringPages: Partial<Record<number, string>> = {
  [ProblemType.ShortAnswer]: '/student/subjective/',
  [ProblemType.FillBlank]: '/student/blank/',
}
const teamPage = (teamid: Id) => `/team/studentteam/${encodeURIComponent(teamid)}`
const joinPage = (groupid: Id) => `/team/join/${encodeURIComponent(groupid)}`

/** The card of an entry. Undefined as long as its subject is not known, or if that is gone. */
export function fieldsOf(
  event: PlainEntry,
  records: TimelineRecords,
  slidesSize: ReturnType<typeof sizeOf>,
): CardFields | undefined {
  const { presentationMap, problemMap, quizMap, groupMap, groupReviewMap, marks } = records
  switch (event.type) {
    case 'problem': {
      const { sid, si: pageIndex, pres: presentationid, prob, limit, groupid } = event
      // The slide serves only to find the problem's id. With version 1.1 and `prob` 42 the id is
      // 42; with version 1.0, or without `prob`, it is taken from the slide.
      const slide = getSlideData(presentationMap.get(String(presentationid))?.slides, pageIndex, sid)
      // Add-ins before 1.1 name problems that the presentation does not list.
      const problemID = (records.addinversion >= 1.1 && prob) || problemIdOf(slide)
      const asked = problemMap.get(String(problemID))
      // It outlives its slide, because the student may have answered it, or still be about to.
      if (!asked) return undefined
      const { cover, Width: width, Height: height, problem } = asked
      const { problemType, result, bullets, options, submit, score, body, pollingCount } = problem
      // An empty `bullets` array is truthy, so its length is tested before `options` takes its
      // place.
      return {
        type: CardType.PROBLEM,
        ...{ sid, pageIndex, presentationid, limit, groupid, problemID, problemType },
        ...{ submit, score, body, pollingCount, cover, src: cover, ...sizeOf({ width, height }) },
        options: bullets?.length ? bullets : options,
        pageURL: answeringPages[problemType ?? 0] ?? '/student/exercise/',
        isComplete: Boolean(result),
      }
    }
    case 'remark': {
      const { prob: problemID } = event
      const asked = problemMap.get(String(problemID))
      const page = { pageIndex: asked?.index, pageURL: '/student/analysis/' }
      // An unknown problem makes this undefined, and the caller then adds no card.
      return asked && { type: CardType.ANALYSIS, remark: event, problemID, ...page }
    }
    case 'review': {
      const { reviewid, prob } = event
      // Unlike a remark, a review gets its card even when its problem is unknown; the page fields
      // are just undefined.
      const {
        index: pageIndex,
        cover,
        Width: width,
        Height: height,
        problem,
      } = problemMap.get(String(prob)) ?? {}
      const isComplete = Boolean(groupReviewMap.get(String(reviewid))?.finished)
      const page = { pageIndex, cover, score: problem?.score, width, height }
      return { type: CardType.REVIEW, reviewid, prob, ...page, isComplete }
    }
    case 'quiz': {
      const { quiz, title, total } = event
      const href = `/v/quiz/quiz_result/${encodeURIComponent(quiz)}?from=desktop`
      const isComplete = quizMap.has(String(quiz))
      return { type: CardType.QUIZ, quiz, title, papername: title, total, count: total, href, isComplete }
    }
    case 'group': {
      const { groupid, cat } = event
      const group = groupMap.get(String(groupid))
      const teamid = event.teamid || group?.team_id
      // A team's page comes first. Group 7 with team 3 links to `/team/studentteam/3`; without a
      // team it links to `/team/join/7` if free, and to nothing otherwise. `computeTimeline` does
      // not lead to a card whose link is empty.
      const href = teamid ? teamPage(teamid) : cat === 'free' ? joinPage(groupid) : ''
      const fields = { groupid, teamid, cat, groupType: cat, href, isComplete: Boolean(teamid) }
      return group?.deleted ? undefined : { type: CardType.GROUP, ...fields }
    }
    case 'redpacket':
    case 'updateredpacket': {
      // An entry without `detail` counts as length 0, for which `captionOf` has its own text.
      const { redpacket: redpacketID, count, total, detail = [] } = event
      return { type: CardType.RED_PACKET, redpacketID, count, total, length: detail.length }
    }
    case 'board': {
      const { boardid, devwidth = 960, devheight = 540 } = event
      // Each default applies by itself, when that field is undefined. With both, the rate is 960 /
      // 540, about 1.78.
      const size = { devwidth, devheight, rate: devwidth / devheight }
      // Boards are looked up with 1 as the second argument and slides with 0, so this must match
      // the way the mark was set.
      const doubt = isMarked(marks, 1, TagType.doubt, boardid)
      const emphasis = isMarked(marks, 1, TagType.collect, boardid)
      return { type: CardType.BOARD, boardid, ...size, doubt, emphasis }
    }
    case 'post':
      return { type: CardType.POST, postid: event.postid, anon: event.anon }
    case 'share': {
      const { cat } = event
      if (cat === 'post') return { type: CardType.POST, postid: event.postid, anon: event.anon }
      if (cat === 'subjective') {
        const { pid, spid, anon } = event
        return { type: CardType.ANSWER, pid, spid, anon }
      }
      // A shared picture brings no size of its own here, so it takes the one the caller passes,
      // that of the presentation last met in the timeline.
      const picture = { src: foreignPicture(event.url, 'full'), ...slidesSize }
      if (cat === 'board') return { type: CardType.SHARED_BOARD, board: event, ...picture }
      // Whatever category is left becomes a screenshot, which keeps `cat` to tell them apart.
      return { type: CardType.SCREENSHOT, cat, url: event.url, ...picture }
    }
  }
}
