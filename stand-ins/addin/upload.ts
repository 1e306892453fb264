/*
 * Puts a deck's slide pictures into object storage and registers the slides with the lesson
 * service, either as a new presentation or as edits to an existing one. Both ways go through
 * `storePictures` first, which uploads and hands back `withIds`, since the slide records can only
 * be completed once the service has answered with ids. Requests go to `Access.service`, with the
 * host they are meant for as part of the path.
 */
import type { ExePresentation } from '@/shared/addin-messages'
import { deployment } from '@/shared/deployment'
import type { DeclaredPath, Method, ReplyOf, RequestOf } from '@/shared/endpoints'
import type { SlideOperation } from '@/shared/endpoints/presentations'
import type { Id } from '@/shared/records/id'
import { randomUUID } from 'node:crypto'
import type { Deck, DeckSlide } from './deck/deck'
import type { Slide } from '@/shared/records/presentation'

/** What the client has handed over: the edition's host, the session cookie and the lesson's token. */
export interface Access {
  /** The stand-in service's address. */
  service: string
  host: string
  cookie: string
  token: string
}

/**
 * Added to the returned presentation only; the creation request goes without it.
 */
const office = { client: 'office', clientVersion: '16.0' }

async function storePictures(access: Access, slides: DeckSlide[]) {
  const { token, prefix, url } = await call(access, 'GET', '/api/v3/user/qiniu-token', { type: 'slide' })
  const contents = await Promise.all(
    slides.map(async ({ pictures, problem, shapes }) => {
      const key = `${prefix}${randomUUID()}.svg`
      // Only the picture of the last build step is stored, as the slide's cover. The earlier ones
      // count just for `clickCount`: three pictures make two clicks.
      await store(access, token, key, pictures.at(-1)!)
      return { cover: key, problem, shapes }
    }),
  )
  /** As the add-in reports them, once the service has given them these ids. */
  const withIds = (ids: Id[]): Slide[] =>
    contents.map(({ cover, problem, shapes = [] }, n) => {
      // Ids are matched by position, so they must come in the order of `slides`.
      const id = ids[n]!
      const clickCount = slides[n]!.pictures.length - 1
      return {
        ...{ id, slideId: id, cover: url + cover, shapes, clickCount },
        problem: problem && { ...problem, problemId: id },
      }
    })
  return { contents, withIds }
}

/** Uploads the deck's pictures and creates the presentation in the token's lesson. */
export async function uploadDeck(access: Access, deck: Deck): Promise<ExePresentation> {
  const { contents, withIds } = await storePictures(access, deck.slides)
  const { title, width, height } = deck
  const header = { title, width, height, version: '5.0' as const }
  const created = await call(access, 'POST', '/api/v3/lesson/presentation/new', {
    ...header,
    slides: contents,
  })

  // Each entry's id is what stands before its first colon.
  const slides = withIds(created.slides.map(text => text.split(':')[0]!))
  return { ...header, ...office, presentationId: created.id, slides }
}

/** Has the service take over slides that were inserted, deleted or moved. Those that it does not know have no record yet. */
export async function uploadEdit(
  access: Access,
  { presentationId, slides: before }: ExePresentation,
  edited: { slide: DeckSlide; record?: Slide }[],
): Promise<Slide[]> {
  const change = (operation: SlideOperation) =>
    call(access, 'POST', '/api/v3/lesson/presentation/change', {
      presentationId: presentationId!,
      operations: [operation],
    })
  const records = edited.map(({ record }) => record)
  // Records are compared by identity, so a kept slide must carry the very object from `before`; a
  // copy would count as deleted.
  const deleted = before.filter(slide => !records.includes(slide)).map(({ id }) => id!)
  if (deleted.length > 0) await change({ op: 'delete', data: deleted })
  // With A, B and C before and C, a new slide and A after, B is deleted, the new slide is stored
  // and added, and its record fills the gap at index 1.
  for (const [n, { slide, record }] of edited.entries()) {
    if (record) continue
    const { contents, withIds } = await storePictures(access, [slide])
    const [added] = await change({ op: 'add', prevId: 0, data: contents })
    records[n] = withIds(added!.data!)[0]
  }
  const slides = records as Slide[]
  // Additions all use the same `prevId`, so this last step is what gives the slides their order.
  // By now every gap in `records` is filled.
  await change({ op: 'sequence', data: slides.map(({ id }) => id!) })
  return slides
}

async function call<M extends Method, P extends DeclaredPath<M>>(
  { service, host, cookie, token }: Access,
  method: M,
  path: P,
  fields: RequestOf<M, P>,
): Promise<ReplyOf<M, P>> {
  const query = method === 'GET' ? `?${new URLSearchParams(fields as Record<string, string>)}` : ''
  const response = await fetch(`${service}/_host/${host}${path}${query}`, {
    method,
    headers: { 'Content-Type': 'application/json', Cookie: cookie, Authorization: `Bearer ${token}` },
    body: method === 'GET' ? null : JSON.stringify(fields),
  })
  const { code, msg, data } = (await response.json()) as { code: number; msg: string; data: ReplyOf<M, P> }
  // Failure is read from `code` in the body; the HTTP status is not looked at.
  if (code !== 0) throw new Error(`${path}: ${msg}`)
  return data
}

async function store({ service }: Access, token: string, key: string, svg: string): Promise<void> {
  const form = new FormData()
  form.set('token', token)
  form.set('key', key)
  form.set('file', new Blob([svg], { type: 'image/svg+xml' }), 'slide.svg')
  // Only the host of the upload address is used; the form is posted to its root.
  const { host } = new URL(deployment.objectStorage.upload)
  const response = await fetch(`${service}/_host/${host}/`, { method: 'POST', body: form })
  if (!response.ok) throw new Error(`The storage answered ${response.status}.`)
}
