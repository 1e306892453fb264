/*
 * Turns quiz, grouping and peer-review entries into cards of the shared list and changes those
 * cards as later events come in. The builders read the lesson's maps first, so that an answered
 * quiz or a cancelled grouping is taken into account at once. The origin steers the rest: a replay
 * fills in an existing group or review card instead of appending a second one, while a live entry
 * can mark its card unseen and dispatch it to the store. Cancelling is also recorded in
 * `groupMap`, so a replayed launch cannot bring the card back.
 */
import type { Id } from '@/shared/records/id'
import { CardType } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'
import { useStore } from '@/store'
import type { StudentLesson } from '../student-lesson'
import type { CardList, Origin } from './card-list'

const teamPage = (teamid: Id) => `/team/studentteam/${encodeURIComponent(teamid)}`

/** The builders of the cards that ask something of the student: quizzes, groupings and peer reviews. */
export function activityCards(
  list: CardList,
  { quizMap, groupMap, groupReviewMap, problemMap }: StudentLesson,
) {
  const { state, dispatch } = useStore()

  /** Observers take part in no grouping or review. */
  const isForStudents = (origin: Origin) => origin === 'live' && !state.student.observerMode

  function addPaper(event: TimelineEntry<'quiz'>, origin: Origin): void {
    const { quiz, title, total, dt } = event
    const existing = list.find(CardType.QUIZ, quiz)
    // Completion never goes back: a quiz missing from `quizMap` stays complete if its card already
    // was. `isUnseen` is left out, so announcing a quiz again does not reset it on an existing
    // card.
    const fields = {
      quiz,
      title,
      papername: title,
      total,
      count: total,
      time: dt,
      event,
      href: `/v/quiz/quiz_result/${encodeURIComponent(quiz)}?from=desktop`,
      isComplete: quizMap.has(String(quiz)) || Boolean(existing?.isComplete),
    }
    if (existing) list.update(existing, fields)
    const isUnseen = origin === 'live'
    const card = existing ?? list.append(quiz, { type: CardType.QUIZ, ...fields, isUnseen })
    if (isUnseen) dispatch('student/setCannotbeclosedMsg', card)
  }

  /** The teacher has collected it. */
  function finishPaper(quiz: Id): void {
    const card = list.find(CardType.QUIZ, quiz)
    if (card) list.update(card, { isUnseen: false })
  }

  function launchGroup(event: TimelineEntry<'group'>, origin: Origin): void {
    const { groupid, cat, dt } = event
    const group = groupMap.get(String(groupid))
    // It may have been cancelled or completed while the socket was closed.
    if (group?.deleted) return cancelGroup(groupid)
    const teamid = event.teamid || group?.team_id
    // The replayed card keeps its place and gains at most the team. Other origins append another
    // card, so one grouping can have several.
    if (origin === 'replay' && list.find(CardType.GROUP, groupid)) return finishGroup(groupid, teamid)

    // Without a team, only a free grouping has a page to open. Otherwise the link stays empty
    // until `finishGroup` sets it.
    const joinPage = cat === 'free' ? `/team/join/${encodeURIComponent(groupid)}` : ''
    const isUnseen = isForStudents(origin)
    const card = list.append(groupid, {
      type: CardType.GROUP,
      groupid,
      teamid,
      cat,
      groupType: cat,
      time: dt,
      event,
      href: teamid ? teamPage(teamid) : joinPage,
      isComplete: Boolean(teamid),
      isUnseen,
    })
    groupMap.set(String(groupid), {
      deleted: false,
      group_id: groupid,
      group_name: '',
      group_type: cat === 'free' ? 1 : 0,
      team_id: teamid,
    })
    if (isUnseen) dispatch('student/setCannotbeclosedMsg', card)
  }

  function cancelGroup(groupid: Id): void {
    // The cancellation may concern a grouping that has no record yet. A minimal one is made, so
    // that a later launch still finds it deleted.
    const group = groupMap.get(String(groupid)) ?? { group_id: groupid, group_name: '', group_type: 0 }
    groupMap.set(String(groupid), { ...group, deleted: true })
    list.cardsOf(CardType.GROUP, groupid).forEach(list.remove)
  }

  function finishGroup(groupid: Id, teamid?: Id): void {
    const card = list.find(CardType.GROUP, groupid)
    if (card && teamid) list.update(card, { teamid, href: teamPage(teamid), isComplete: true })
  }

  function launchReview(event: TimelineEntry<'review'>, origin: Origin): void {
    const { reviewid, prob, dt } = event
    const existing = list.find(CardType.REVIEW, reviewid)
    const entry = problemMap.get(String(prob))
    // The page fields are undefined while the problem is unknown. A later replay supplies them
    // through the update below.
    const fields = {
      pageIndex: entry?.index,
      cover: entry?.cover,
      score: entry?.problem.score,
      width: entry?.Width,
      height: entry?.Height,
      isComplete: existing?.isComplete || Boolean(groupReviewMap.get(String(reviewid))?.finished),
    }
    // The presentation may not have been readable before.
    if (origin === 'replay' && existing) return list.update(existing, fields)
    const isUnseen = isForStudents(origin)
    const place = { reviewid, prob, time: dt, event }
    const card = list.append(reviewid, { type: CardType.REVIEW, ...place, ...fields, isUnseen })
    if (isUnseen) dispatch('student/setCannotbeclosedMsg', card)
  }

  return { addPaper, finishPaper, launchGroup, cancelGroup, finishGroup, launchReview }
}
