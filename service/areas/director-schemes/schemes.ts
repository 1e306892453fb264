import { teaches } from '@/shared/constants'
import type { DirectorProgram, DirectorSlide, DirectorTemplate } from '@/shared/records/director'
import { sameId } from '@/shared/records/id'
import { refusal, ServiceError } from '../../core/errors'
import type { SignedInCall } from '../../core/router'
import { perWorld } from '../../core/state'
import type { World } from '../../core/world'
import type { Person } from '../people/people'
import { templates } from './templates'

export interface Program {
  liveCasterId: number
  creatorId: number
  title: string
  templateId: number
  /** 0 while no classroom is linked. */
  classroomId: number
  slides: DirectorSlide[]
}

const programsOf = perWorld(() => new Map<number, Program>())

/** A scheme is open to its creator, and to everybody who teaches its classroom. */
const mayUse = (world: World, person: Person, { creatorId, classroomId }: Program) =>
  creatorId === person.id || teaches(world.classrooms.get(classroomId)?.members.get(person.id))

/** Newest first. */
export const programsFor = (world: World, person: Person): Program[] =>
  [...programsOf(world).values()].filter(program => mayUse(world, person, program)).reverse()

/** The scheme that the call names by `liveCasterId`. */
export function findProgram({ world, person, number }: SignedInCall): Program {
  const program = programsOf(world).get(number('liveCasterId') ?? 0)
  if (!program || !mayUse(world, person, program))
    throw new ServiceError(refusal.notAllowed, '导播方案不存在')
  return program
}

/** The same, for what only its creator may do. */
export function findOwnProgram(call: SignedInCall): Program {
  const program = findProgram(call)
  if (program.creatorId !== call.person.id)
    throw new ServiceError(refusal.notCreator, '仅创建者可以进行此操作')
  return program
}

export function findTemplate(templateId: number | undefined): DirectorTemplate {
  const template = templates.find(one => one.templateId === templateId)
  if (!template) throw new ServiceError(refusal.notAllowed, '模板不存在')
  return template
}

/** A new scheme with copies of the source's slides and no classroom. */
export function addProgram(
  world: World,
  creator: Person,
  { title, templateId, slides }: Pick<Program, 'title' | 'templateId' | 'slides'>,
): Program {
  const liveCasterId = world.newId()
  const program = { liveCasterId, creatorId: creator.id, title, templateId, classroomId: 0, slides: [] }
  replaceSlides(world, program, structuredClone(slides))
  programsOf(world).set(liveCasterId, program)
  return program
}

export function deleteProgram(world: World, { liveCasterId }: Program): void {
  programsOf(world).delete(liveCasterId)
}

export function setSlides(program: Program, slides: DirectorSlide[]): void {
  program.slides = slides.map((slide, position) => ({ ...slide, index: position + 1 }))
}

/** Slides that are missing go. One that the scheme did not have gets an id. */
export function replaceSlides(world: World, program: Program, slides: DirectorSlide[]): void {
  const known = new Set(program.slides.map(({ id }) => String(id)))
  setSlides(
    program,
    slides.map(slide => (known.delete(String(slide.id)) ? slide : { ...slide, id: world.newId() })),
  )
}

/** Updates the slides that have these ids, and sorts the scheme by `index`. */
export function mergeSlides(program: Program, slides: DirectorSlide[]): void {
  const merged = program.slides.map(slide => ({ ...slide, ...slides.find(({ id }) => sameId(id, slide.id)) }))
  setSlides(
    program,
    merged.sort((one, other) => one.index - other.index),
  )
}

export function programRecord(world: World, program: Program): DirectorProgram {
  const { liveCasterId, title, templateId, slides } = program
  const classroom = world.classrooms.get(program.classroomId)
  const course = world.courses.get(classroom?.courseId ?? 0)
  return {
    liveCasterId,
    title,
    templateId,
    classroomId: classroom?.id ?? 0,
    classroomName: classroom?.name ?? '',
    courseId: course?.id ?? 0,
    courseName: course?.name ?? '',
    cover: slides[0]?.preview ?? findTemplate(templateId).cover,
    slides,
  }
}
