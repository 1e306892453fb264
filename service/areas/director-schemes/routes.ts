/*
 * Answers the calls about director templates, whole schemes and the slides in them. A handler gets
 * its scheme or template from the lookups in `./schemes`, which throw when there is none or the
 * caller may not use it, and then changes it in place or answers from it. Deleting a scheme and
 * unlinking its classroom take the creator; the other calls that name a scheme accept whoever may
 * use it.
 */
import { teaches } from '@/shared/constants'
import type { DirectorBackground, DirectorSlide } from '@/shared/records/director'
import { sameId, type Id } from '@/shared/records/id'
import { refusal, ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import {
  addProgram,
  deleteProgram,
  findOwnProgram,
  findProgram,
  findTemplate,
  mergeSlides,
  programRecord,
  programsFor,
  replaceSlides,
  setSlides,
} from './schemes'
import { templates } from './templates'

/**
 * Checks only that this is a list and that each member has a list of shapes. An empty list passes,
 * so an update of type `all` can clear a scheme.
 */
function checkedSlides(slides: unknown): DirectorSlide[] {
  if (Array.isArray(slides) && slides.every(slide => Array.isArray(slide?.shapes))) return slides
  throw new ServiceError(400, 'not a list of slides')
}

export function schemeRoutes(routes: Router): void {
  routes.signedIn('GET', '/api/v3/live/caster/templates', () =>
    templates.map(({ templateId, title, cover }) => ({ templateId, title, cover })),
  )

  routes.signedIn('GET', '/api/v3/live/caster/template-detail', ({ number }) =>
    findTemplate(number('templateId')),
  )

  routes.signedIn('GET', '/api/v3/live/caster/list', ({ world, person }) =>
    programsFor(world, person).map(program => {
      const { liveCasterId, title, cover, courseName, classroomName } = programRecord(world, program)
      return { liveCasterId, title, cover, courseName, classroomName }
    }),
  )

  routes.signedIn('GET', '/api/v3/live/caster/detail', call => programRecord(call.world, findProgram(call)))

  routes.signedIn('POST', '/api/v3/live/caster/create', ({ world, person, number }) => {
    const template = findTemplate(number('templateId'))
    // Only the first match is replaced: 墨绿答辩模板 becomes 墨绿答辩方案.
    const title = template.title.replace('模板', '方案')
    return { liveCasterId: addProgram(world, person, { ...template, title }).liveCasterId }
  })

  routes.signedIn('POST', '/api/v3/live/caster/copy', call => {
    const source = findProgram(call)
    // The cut at 29 leaves room for the three characters of the suffix, so a copy's title has at
    // most 32. `addProgram` picks just the title, the template and the slides from the spread, so
    // the copy belongs to the caller and starts without a classroom.
    const copy = addProgram(call.world, call.person, {
      ...source,
      title: `${source.title.slice(0, 29)}-副本`,
    })
    return { liveCasterId: copy.liveCasterId }
  })

  routes.signedIn('POST', '/api/v3/live/caster/delete', call =>
    deleteProgram(call.world, findOwnProgram(call)),
  )

  routes.signedIn('POST', '/api/v3/live/caster/rename', call => {
    const program = findProgram(call)
    if (!call.text('title').trim()) throw new ServiceError(refusal.notAllowed, '名称不能为空')
    program.title = call.text('title')
  })

  routes.signedIn('POST', '/api/v3/live/caster/bind-classroom', call => {
    const program = findProgram(call)
    const classroom = call.world.classrooms.get(call.number('classroomId') ?? 0)
    if (!classroom) throw new ServiceError(refusal.unknownClassroom, '班级不存在')
    // Membership is not enough here, because the link opens the scheme to everybody who teaches
    // the classroom.
    if (!teaches(classroom.members.get(call.person.id)))
      throw new ServiceError(refusal.notAMember, '您不在班级里')
    program.classroomId = classroom.id
  })

  routes.signedIn('POST', '/api/v3/live/caster/unbind-classroom', call => {
    // Its other teachers lose the scheme at once, since access is worked out anew on each call.
    findOwnProgram(call).classroomId = 0
  })
}

export function slideRoutes(routes: Router): void {
  // The title and the classroom have calls of their own, so a late save cannot set them back.
  routes.signedIn('POST', '/api/v3/live/caster/update', call => {
    const program = findProgram(call)
    const slides = checkedSlides(call.request.fields.slides)
    // With `all`, the sent list becomes the whole scheme. Otherwise slides are matched by id, and
    // those with an unknown id are ignored.
    if (call.text('updateType') === 'all') replaceSlides(call.world, program, slides)
    else mergeSlides(program, slides)
  })

  routes.signedIn('POST', '/api/v3/live/caster/add-slide', call => {
    const program = findProgram(call)
    const slide = { ...checkedSlides([call.request.fields.slide])[0]!, id: call.world.newId() }
    // `index` counts from 1: 1 inserts at the front, 3 before the third slide, and a number past
    // the end appends. Without `Math.max`, an index of 0 would become -1 and insert before the
    // last slide.
    setSlides(program, program.slides.toSpliced(Math.max(slide.index - 1, 0), 0, slide))
    return { slideId: slide.id }
  })

  routes.signedIn('POST', '/api/v3/live/caster/delete-slides', call => {
    const program = findProgram(call)
    // `flat` accepts a single id as well as a list of them.
    const ids = [call.request.fields.slideIds].flat() as Id[]
    const kept = program.slides.filter(slide => !ids.some(id => sameId(id, slide.id)))
    setSlides(program, kept)
  })

  routes.signedIn('POST', '/api/v3/live/caster/change-all-background', call => {
    const background = call.request.fields.background as DirectorBackground
    for (const slide of findProgram(call).slides) slide.background = background
  })
}
