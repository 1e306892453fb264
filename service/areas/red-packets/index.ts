/*
 * Hands out rewards in a lesson: an open control route picks the winners, stores the packet and
 * puts it on the lesson's timeline, and a lesson route later lists who got what. The packet's id
 * ties these together: it keys the lesson's map, goes out in both events and is what the list is
 * asked with. Amounts are whole fen for each winner, not a sum to be shared.
 */
import type { Area } from '../../core/area'
import { badRequest } from '../../core/errors'
import { perLesson } from '../../core/state'
import type { World } from '../../core/world'
import { chosenLesson } from '../simulated-class/routes'
import type { Lesson } from '../lessons/lessons'
import type { Person } from '../people/people'
import { invalid } from '../presentations/presentations'
import { sentProblemsOf, studentsIn } from '../problems/problems'
import { isCorrect } from '../problems/results'
import { addToTimeline } from '../timeline/timeline'

interface RedPacket {
  /** What each winner gets, in fen. */
  amount: number
  winners: Person[]
  issuedAt: number
}

const redPacketsOf = perLesson(() => new Map<number, RedPacket>())

/** Those who answered the newest problem correctly, fastest first. Before any problem, whoever is present. */
function candidates(world: World, lesson: Lesson): Person[] {
  // Once a problem has been sent, one without correct answers gives no candidates; there is no
  // falling back to those present.
  const sent = [...sentProblemsOf(lesson).values()].at(-1)
  if (!sent) return studentsIn(world, lesson)
  return [...sent.answers.values()]
    .filter(answer => isCorrect(sent.problem, answer))
    .map(({ person }) => person)
}

/** Small rewards for good answers. Teachers hand them out on their phones; here the console does. */
export const redPackets: Area = {
  routes(routes) {
    routes.open('POST', '/_control/red-packet', call => {
      const { world, sockets, number } = call
      const lesson = chosenLesson(call)
      const [count, amount] = [number('count') ?? 3, number('amount') ?? 150]
      if (![count, amount].every(n => Number.isInteger(n) && n > 0)) {
        throw badRequest('count and amount must be positive whole numbers')
      }
      const redpacket = world.newId()
      // May be shorter than count; the rest of the packet then goes to nobody.
      const winners = candidates(world, lesson).slice(0, count)
      redPacketsOf(lesson).set(redpacket, { amount, winners, issuedAt: Date.now() })

      // The total follows the count offered, not the winners: with the defaults it is 3 * 150 =
      // 450 fen, even if one student alone wins 150.
      const offer = { redpacket, count, total: count * amount }
      const offered = addToTimeline(lesson, { type: 'redpacket', ...offer, detail: [] })
      sockets.push(lesson.id, { op: 'redpacket', lessonid: lesson.id, event: offered })
      // Without winners only the offer is sent, with its empty detail.
      if (winners.length > 0) {
        const detail = winners.map(({ id }) => ({ uid: String(id), earning: amount }))
        const event = addToTimeline(lesson, { type: 'updateredpacket', ...offer, detail })
        sockets.push(lesson.id, { op: 'updateredpacket', lessonid: lesson.id, event })
      }
      return { redPacketId: redpacket }
    })

    routes.inLesson('GET', '/api/v3/lesson/redenvelope/issue-list', ({ world, lesson, number }) => {
      const packet = redPacketsOf(lesson).get(number('redEnvelopeId') ?? 0)
      if (!packet) throw invalid('红包不存在')
      const teacher = world.people.get(lesson.openedBy)!
      const issueList = packet.winners.map(({ name, avatar }) => ({
        avatar,
        userName: name,
        createTime: packet.issuedAt,
        issueAmount: packet.amount,
      }))
      return { teacherName: teacher.name, teacherAvatar: teacher.avatar, issueList }
    })
  },
}
