import type { IncomingHttpHeaders } from 'node:http'
import type { Readable } from 'node:stream'
import { teaches } from '@/shared/constants'
import type { Method } from '@/shared/endpoints'
import { roleIn, type Lesson } from '../areas/lessons/lessons'
import type { Person } from '../areas/people/people'
import { signInOf, type Session } from '../areas/sign-in/sign-in'
import type { World } from './world'
import type { LessonSockets } from './lesson-sockets'
import type { Service } from '../service'
import type { Edition } from './edition'
import type { AnswerOf, Checked, FieldOf } from './contract'
import { decodePart } from './address'
import { refusal, ServiceError } from './errors'

// A function that takes a plain `Call` accepts the call of any route.
// eslint-disable-next-line @typescript-eslint/no-explicit-any
type AnyField = any

/** A request on its way to a route. `Field` names what the route may read from it. */
export class Call<Field extends string = AnyField> {
  /** Headers that go out with the answer, and its status. */
  readonly reply: Record<string, string | string[]> = {}
  status = 200

  readonly world: World
  readonly sockets: LessonSockets

  constructor(
    readonly service: Service,
    edition: Edition,
    readonly request: {
      method: string
      path: string
      headers: IncomingHttpHeaders
      /** Query and path parameters, and over them the fields of a JSON body. */
      fields: Record<Field, unknown>
      body: unknown
      /** Address under which the caller reached this host, without a slash at its end. */
      base: string
      hungUp: AbortSignal
    },
  ) {
    this.world = edition.world
    this.sockets = edition.sockets
  }

  /** A field as text; numbers count as text, because ids come as either. */
  readonly text = (name: Field): string => {
    const value = this.request.fields[name]
    return typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''
  }

  readonly number = (name: Field): number | undefined => {
    const value = Number(this.text(name) || NaN)
    return Number.isNaN(value) ? undefined : value
  }

  readonly flag = (name: Field): boolean => {
    const value = this.request.fields[name]
    return value === true || value === 1 || value === 'true' || value === '1'
  }
}

export interface SignedInCall<Field extends string = AnyField> extends Call<Field> {
  person: Person
  session: Session
}

export interface LessonCall<Field extends string = AnyField> extends SignedInCall<Field> {
  lesson: Lesson
}

interface CallByAccess<Field extends string> {
  open: Call<Field>
  signedIn: SignedInCall<Field>
  inLesson: LessonCall<Field>
}

type Register<Access extends keyof CallByAccess<string>> = <
  M extends Method,
  P extends string,
  Answer extends AnswerOf<M, P>,
>(
  method: M,
  path: P,
  answer: ((call: CallByAccess<FieldOf<M, P>>[Access]) => Answer) & NoInfer<Checked<M, P, Answer>>,
) => void

interface Route {
  method: Method
  pattern: RegExp
  names: string[]
  answer: (call: Call) => unknown
}

/** A response that is not JSON: a page, a picture, a redirect or an endless stream. */
export class Raw {
  constructor(
    readonly body: string | Buffer | Readable,
    readonly type: string,
    readonly status = 200,
  ) {}
}

export function goTo({ reply }: Pick<Call, 'reply'>, address: string): Raw {
  reply['Location'] = address
  return new Raw('', 'text/plain', 302)
}

/**
 * The table of paths. A route is registered by what it requires of the caller: nothing (`open`), a session
 * (`signedIn`), a check-in (`inLesson`), or a check-in as one of the lesson's teachers (`teaching`).
 */
export class Router {
  private readonly routes: Route[] = []

  readonly open: Register<'open'> = (method, path, answer) => this.add(method, path, answer)

  readonly signedIn: Register<'signedIn'> = (method, path, answer) =>
    this.add(method, path, call => answer(identify(call)))

  readonly inLesson: Register<'inLesson'> = (method, path, answer) =>
    this.add(method, path, call => answer(identifyLesson(call)))

  readonly teaching: Register<'inLesson'> = (method, path, answer) =>
    this.add(method, path, call => answer(identifyTeacher(call)))

  private add(method: Method, path: string, answer: Route['answer']): void {
    const names: string[] = []
    const source = path
      .replace(/\?.*/, '') // an endpoint's name may show its query
      .replace(/[.*+?^$()|[\]\\]/g, '\\$&')
      .replace(/\{(\w+)\}/g, (_all, name: string) => (names.push(name), '([^/]+)'))
    const pattern = new RegExp(`^${source}$`)
    if (this.routes.some(route => route.method === method && route.pattern.source === pattern.source)) {
      throw new Error(`The path ${method} ${path} is registered twice`)
    }
    this.routes.push({ method, pattern, names, answer })
  }

  find(
    method: string,
    path: string,
  ): { answer: Route['answer']; parameters: Record<string, string> } | undefined {
    // HEAD is answered like GET.
    const wanted = method === 'HEAD' ? 'GET' : method
    for (const route of this.routes) {
      const match = route.method === wanted && route.pattern.exec(path)
      if (!match) continue
      const parameters = route.names.map((name, n) => [name, decodePart(match[n + 1]!)])
      return { answer: route.answer, parameters: Object.fromEntries(parameters) }
    }
    return undefined
  }
}

const cookie = (headers: IncomingHttpHeaders, name: string): string | undefined =>
  headers.cookie
    ?.split(/;\s*/)
    .find(part => part.startsWith(`${name}=`))
    ?.slice(name.length + 1)

const sidOf = (headers: IncomingHttpHeaders): string | undefined =>
  // The phone page plays several people in one browser, which has only one cookie for all of them.
  (headers['x-phone-session'] as string | undefined) ?? cookie(headers, 'sid')

const bearerOf = ({ world, request }: Call) =>
  signInOf(world).bearers.get(request.headers.authorization?.replace(/^Bearer /, '') ?? '')

/** Identifies the caller by cookie, or by bearer if there is no valid cookie. */
function identify(call: Call): SignedInCall {
  const { sessions } = signInOf(call.world)
  const session = sessions.get(sidOf(call.request.headers) ?? '') ?? sessions.get(bearerOf(call)?.sid ?? '')
  if (!session) throw new ServiceError(refusal.signedOut, '登录失效，请重新登录')
  return Object.assign(call, { session, person: call.world.people.get(session.personId)! })
}

/** Identifies the lesson and the caller by the bearer that the check-in issued. */
function identifyLesson(call: Call): LessonCall {
  const bearer = bearerOf(call)
  const lesson = call.world.lessons.get(bearer?.lessonId ?? '')
  if (!bearer || !lesson) {
    identify(call) // an ended session is reported first
    throw new ServiceError(refusal.unknownLesson, '您访问的课程不存在或您没有权限访问。')
  }
  const session = signInOf(call.world).sessions.get(bearer.sid)!
  return Object.assign(call, { session, lesson, person: call.world.people.get(bearer.personId)! })
}

function identifyTeacher(call: Call): LessonCall {
  const inLesson = identifyLesson(call)
  if (teaches(roleIn(call.world, inLesson.lesson, inLesson.person))) return inLesson
  throw new ServiceError(refusal.notAllowed, '只有老师可以进行此操作')
}

// Each family of paths wraps its answers in its own way. The console and the phone page get them plain.
const isTool = (path: string) => /^\/(_control|phone)\//.test(path)
const isPlatformPath = (path: string) => /^\/(c27|v|group|pc|help_center|api\/cop)\//.test(path)
const isQuestionPath = (path: string) =>
  /^\/v\/course_meta\/(ai_perm|(cancel_)?problem_generate\w*)$/.test(path)
const isOldPath = (path: string) => /^\/api\/(?!v3\/|cop\/|web_lesson\/)/.test(path)

export function envelope(path: string, answer: unknown): unknown {
  if (isTool(path)) return answer ?? {}
  const data = answer ?? null
  if (isQuestionPath(path)) return { errcode: 0, errmsg: '', data }
  if (isPlatformPath(path)) return { success: true, msg: '', data }
  // Old replies have their fields beside the status.
  if (isOldPath(path)) return { Status: 200, Success: true, Msg: '', ...(answer as object) }
  return { code: 0, msg: 'OK', data }
}

export function refusalEnvelope(path: string, { code, message, data }: ServiceError): unknown {
  const redirect = code === refusal.signedOut && { op: 'web_redirect' }
  if (isQuestionPath(path)) return { errcode: code, errmsg: message, data, ...redirect }
  if (isPlatformPath(path)) return { success: false, msg: message, data, ...redirect }
  if (isOldPath(path)) return { Status: code, Success: false, Msg: message }
  return { code, msg: message, data }
}
