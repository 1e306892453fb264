/** A slide as a picture, and as the tags and shapes that the client reads. */
import type { DocumentShape, ParsedSlide, Tags } from '@/shared/cloud-document'
import { call } from '../embedded'
import type { CloudSlide } from './documents'

export const size = { width: 1280, height: 720 }

/**
 * There are letters for eight options only, so a problem must not have more lines than that.
 */
const labelOf = (line: number) => 'ABCDEFGH'[line]!
const bulletBox = (line: number) => ({ left: 120, top: 250 + line * 96, width: 56, height: 56 })
const submitBox = { left: 1020, top: 600, width: 160, height: 48 }
const videoBox = { left: 320, top: 240, width: 640, height: 360 }

/**
 * Turns `<` into `&#60;`, for example. A raw sign in a title could make the SVG malformed, and the
 * picture would then fail to decode.
 */
const escaped = (text: string) => text.replace(/[<>&]/g, sign => `&#${sign.charCodeAt(0)};`)
const text = (x: number, y: number, fontSize: number, fill: string, content: string) =>
  `<text x="${x}" y="${y}" font-size="${fontSize}" fill="${fill}">${escaped(content)}</text>`

/** The editor marks a problem's right answer in green, which the class must not see. */
export function slideSvg(
  { title, lines, problem }: CloudSlide,
  { shown = lines.length, marked = false } = {},
): string {
  // Rows are placed by their line number, so those already shown stay put when `shown` grows.
  const rows = lines.slice(0, shown).map((line, n) => {
    const { left, top } = bulletBox(n)
    // `marked` is off unless asked for, so the pictures from `uploadSlide` don't give the answer
    // away.
    const isMarked = marked && problem?.correct === labelOf(n)
    const fill = isMarked ? 'fill="rgba(0,255,0,1)" stroke-width="3"' : 'fill="rgba(128,128,128,1)"'
    const bullet = problem
      ? `<circle cx="${left + 28}" cy="${top + 28}" r="28" ${fill}/>${text(left + 18, top + 39, 30, '#fff', labelOf(n))}`
      : `<circle cx="${left + 28}" cy="${top + 28}" r="9" fill="#f0883a"/>`
    return bullet + text(left + 84, top + 41, 38, '#33415c', line)
  })
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size.width} ${size.height}" font-family="Noto Sans CJK SC, sans-serif">` +
    '<defs><linearGradient id="band"><stop stop-color="#173b6c"/><stop offset="1" stop-color="#3d7fd6"/></linearGradient></defs>' +
    '<rect width="1280" height="720" fill="#fbfaf7"/><rect width="1280" height="180" fill="url(#band)"/>' +
    '<rect y="180" width="1280" height="6" fill="#f0883a"/>' +
    `${text(120, 112, 52, '#fff', title)}${rows.join('')}</svg>`
  )
}

/**
 * The encoding matters for the colours: a bare `#` would begin the address's fragment and cut the
 * picture off.
 */
export const svgAddress = (svg: string) => `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`

export function parseSlide({ id, title, lines, problem, video }: CloudSlide, index: number): ParsedSlide {
  // The smaller ratio makes the whole slide fit the screen. On 1920 by 1080 it is 1.5, so the
  // submit box's left edge goes from 1020 to 1530.
  const scale = Math.min(screen.width / size.width, screen.height / size.height)
  const scaled = (box: object) =>
    Object.fromEntries(Object.entries(box).map(([side, length]) => [side, Number(length) * scale]))
  const shapes: DocumentShape[] = video
    ? [{ tags: { MOOCVIDEO: 'True' }, URL: video, ...scaled(videoBox) }]
    : []
  // An ordinary slide becomes one text of title and lines, separated by carriage returns, after
  // its video if it has one.
  if (!problem)
    return { index, slideId: id, shapes: [...shapes, { text: [title, ...lines].join('\r') }], tags: {} }

  const tags: Tags = { LUMOPROBLEM: problem.type, PROBLEMSCORE: problem.type === 'Polling' ? '' : '2.3' }
  if (problem.remark) Object.assign(tags, { PROBLEMHASREMARK: 'True', PROBLEMREMARK: problem.remark })
  // With `correct` B, the second bullet is tagged `Correct` and the others `Wrong`. Without
  // `correct`, as in a poll, they are all `Wrong`. A short answer without lines has no bullets.
  shapes.push(
    { tags: { LUMOPROBLEM: 'ProblemBody' }, text: `${title}\r` },
    { tags: { LUMOPROBLEM: 'ProblemSubmit' }, ...scaled(submitBox) },
    ...lines.map((_, n) => ({
      tags: {
        LUMOPROBLEM: 'ProblemBullet',
        LUMOBULLET: problem.correct === labelOf(n) ? 'Correct' : 'Wrong',
      },
      text: `${labelOf(n)}\r`,
      ...scaled(bulletBox(n)),
    })),
  )
  return { index, slideId: id, shapes, tags }
}

/** An upload that has lost its connection must not hold up the others for ever. */
const uploadTimeout = 60_000

/** Puts the slide's picture into the object storage and returns its key. */
export async function uploadSlide(slide: CloudSlide): Promise<string> {
  const image = new Image()
  image.src = svgAddress(slideSvg(slide))
  // Drawing has to wait for this, since an image that is still loading would leave the canvas
  // empty.
  await image.decode()
  // `size` replaces the canvas's default of 300 by 150, which would crop the picture.
  const canvas = Object.assign(document.createElement('canvas'), size)
  canvas.getContext('2d')!.drawImage(image, 0, 0, size.width, size.height)

  type Grant = Record<'token' | 'prefix' | 'server', string>
  const { token, prefix, server } = await call<Grant>('/api/v3/user/qiniu-token?type=wps')
  // The random part gives each upload a key of its own, so a renamed slide's new picture doesn't
  // share a key with its old one.
  const key = `${prefix}${slide.id}-${crypto.randomUUID()}.jpg`
  const body = new FormData()
  body.set('token', token)
  body.set('key', key)
  // `toBlob` waits for idle time, for seconds on a busy machine.
  body.set('file', await (await fetch(canvas.toDataURL('image/jpeg', 0.9))).blob())
  // The time runs from here, so it limits the upload itself but not the request for the token.
  const signal = AbortSignal.timeout(uploadTimeout)
  const response = await fetch(`${server}/`, { method: 'POST', body, signal })
  // `fetch` resolves even for an error status. Without this throw, a refused upload would be
  // reported to the client as stored and `uploadUntilStored` would not try again.
  if (!response.ok) throw new Error(`The upload failed with status ${response.status}`)
  return key
}
