import type { ExePresentation } from '@/shared/addin-messages'
import { deployment } from '@/shared/deployment'
import type { DeclaredPath, Method, ReplyOf, RequestOf } from '@/shared/endpoints'
import { randomUUID } from 'node:crypto'
import { deck } from './deck/deck'

/** What the client has handed over: the edition's host, the session cookie and the lesson's token. */
export interface Access {
  /** The stand-in service's address. */
  service: string
  host: string
  cookie: string
  token: string
}

const office = { client: 'office', clientVersion: '16.0' }

/** Uploads the deck's pictures and creates the presentation in the token's lesson. */
export async function uploadDeck(access: Access): Promise<ExePresentation> {
  const { token, prefix, url } = await call(access, 'GET', '/api/v3/user/qiniu-token', { type: 'slide' })
  const contents = await Promise.all(
    deck.slides.map(async ({ pictures, problem, shapes }) => {
      const key = `${prefix}${randomUUID()}.svg`
      await store(access, token, key, pictures.at(-1)!)
      return { cover: key, problem, shapes }
    }),
  )
  const { title, width, height } = deck
  const header = { title, width, height, version: '5.0' as const }
  const created = await call(access, 'POST', '/api/v3/lesson/presentation/new', {
    ...header,
    slides: contents,
  })

  const slides = contents.map(({ cover, problem, shapes = [] }, n) => {
    const id = created.slides[n]!.split(':')[0]!
    const clickCount = deck.slides[n]!.pictures.length - 1
    return {
      id,
      slideId: id,
      cover: url + cover,
      shapes,
      clickCount,
      problem: problem && { ...problem, problemId: id },
    }
  })
  return { ...header, ...office, presentationId: created.id, slides }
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
  if (code !== 0) throw new Error(`${path}: ${msg}`)
  return data
}

async function store({ service }: Access, token: string, key: string, svg: string): Promise<void> {
  const form = new FormData()
  form.set('token', token)
  form.set('key', key)
  form.set('file', new Blob([svg], { type: 'image/svg+xml' }), 'slide.svg')
  const { host } = new URL(deployment.objectStorage.upload)
  const response = await fetch(`${service}/_host/${host}/`, { method: 'POST', body: form })
  if (!response.ok) throw new Error(`The storage answered ${response.status}.`)
}
