import type {
  DirectorBackground,
  DirectorProgram,
  DirectorSlide,
  DirectorTemplate,
  ProgramSummary,
  TemplateSummary,
} from '../records/director'
import type { Id } from '../records/id'

interface Scheme {
  liveCasterId: number
}

/** The director's templates and schemes. */
export interface Endpoints {
  'GET /api/v3/live/caster/templates': { reply: TemplateSummary[] | null }
  'GET /api/v3/live/caster/template-detail': {
    request: { templateId: number }
    reply: DirectorTemplate | null
  }
  'GET /api/v3/live/caster/list': { reply: ProgramSummary[] | null }
  'GET /api/v3/live/caster/detail': { request: Scheme; reply: DirectorProgram | null }
  'POST /api/v3/live/caster/create': { request: { templateId: number }; reply: Scheme | null }
  'POST /api/v3/live/caster/copy': { request: Scheme; reply: Scheme | null }
  /** Refused with 50073 unless the user created the scheme. */
  'POST /api/v3/live/caster/delete': { request: Scheme }
  'POST /api/v3/live/caster/rename': { request: Scheme & { title: string } }
  /** With `updateType` the slides replace the scheme's; without it they are merged in by `id`. */
  'POST /api/v3/live/caster/update': { request: DirectorProgram & { updateType?: 'all' } }
  /** The slide's `index` is the position that it takes, from 1. */
  'POST /api/v3/live/caster/add-slide': {
    request: Scheme & { slide: DirectorSlide }
    reply: { slideId: Id } | null
  }
  'POST /api/v3/live/caster/delete-slides': { request: Scheme & { slideIds: Id[] } }
  'POST /api/v3/live/caster/change-all-background': { request: Scheme & { background: DirectorBackground } }
  'POST /api/v3/live/caster/bind-classroom': { request: Scheme & { classroomId: Id; courseId: Id } }
  /** Refused with 50073 unless the user created the scheme. */
  'POST /api/v3/live/caster/unbind-classroom': { request: Scheme }
}
