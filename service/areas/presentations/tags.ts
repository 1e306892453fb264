/*
 * Keeps students' marks on slides and boards, as doubts or favourites, and lists them per student
 * or counts the doubts per slide for teachers. All routes share one map for each lesson, whose key
 * makes a repeated mark harmless. The simulated behaviour sends its marks through the same
 * endpoint.
 */
import type { TagRecord } from '@/shared/endpoints/presentations'
import type { Router } from '../../core/router'
import { perLesson } from '../../core/state'
import type { Behaviour } from '../simulated-class/student'
import { findSlide, invalid, presentationById } from './presentations'

interface Tag {
  personId: number
  type: number
  objType: number
  objId: string
}

const [unclear, favourite] = [0, 1] as const
const [slide, board] = [0, 1] as const

/** The students' marks on slides and boards. */
const tagsOf = perLesson(() => new Map<string, Tag>())

export function tagRoutes(routes: Router): void {
  routes.inLesson('POST', '/api/v3/lesson/tag', ({ lesson, person, text, number, flag }) => {
    const tag = {
      personId: person.id,
      type: number('type') ?? 0,
      objType: number('objType') ?? 0,
      objId: text('objId'),
    }
    // Only slides are looked up; the id of a board is taken as it comes.
    if (tag.objType === slide && !findSlide(lesson, tag.objId)) throw invalid('幻灯片不存在')
    // The key joins all fields in order: person 7 doubting slide 42 gives `7,0,0,42`. `action` is
    // not part of it, so taking a mark back finds the key under which it was set.
    const key = Object.values(tag).join()
    // Setting a mark twice overwrites the same entry, and deleting one that is not there does
    // nothing.
    if (flag('action')) tagsOf(lesson).delete(key)
    else tagsOf(lesson).set(key, tag)
  })

  routes.inLesson('GET', '/api/v3/lesson/tag/lesson', ({ lesson, person }) => {
    const own = [...tagsOf(lesson).values()].filter(tag => tag.personId === person.id)
    const marked = (type: number, objType: number) =>
      own.filter(tag => tag.type === type && tag.objType === objType).map(tag => tag.objId)
    return {
      doubtSlideList: marked(unclear, slide),
      collectSlideList: marked(favourite, slide),
      doubtFileSharingList: marked(unclear, board),
      collectFileSharingList: marked(favourite, board),
    }
  })

  routes.teaching('GET', '/api/v3/lesson/tag/lesson/teacher', ({ lesson, text }) => {
    const doubts = [...tagsOf(lesson).values()].filter(tag => tag.type === unclear && tag.objType === slide)
    const { slides } = presentationById(lesson, text('presentation_id'))
    // Gives one number per slide in slide order, with 0 for unmarked ones. Marks on slides since
    // deleted drop out.
    return { doubtCountList: slides.map(({ id }) => doubts.filter(tag => tag.objId === id).length) }
  })
}

/** Now and then a student finds a slide unclear, and every fourth slide is a hard one. */
export const markingUnclear: Behaviour = student => {
  // Does nothing at first, so that the first slide can call it like any later one.
  let cancel = () => {}
  student.on('slidenav', message => {
    // A mark still waiting belongs to the slide just left, so it is dropped when the next message
    // comes.
    cancel()
    if (!message.slide) return
    const { si, sid, pres } = message.slide
    // Slides 4, 8, 12 and so on have a chance of 25 percent, the others 2 percent.
    if (!student.dice.chance(si % 4 === 0 ? 0.25 : 0.02)) return
    const tag: TagRecord = { type: unclear, action: 0, objType: slide, objId: sid, presentationId: pres }
    cancel = student.after([500, 3000], () => student.phone.post('/api/v3/lesson/tag', tag))
  })
}
