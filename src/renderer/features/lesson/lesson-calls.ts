/**
 * The service's calls about a lesson. Only the check-in names one; all others apply to the lesson that the
 * check-in put into the window's bearer token.
 */
import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callQuietly, callService, unwrap } from '@/renderer/common/call-service'
import { session } from '@/renderer/common/session'
import type { CheckedIn, Invitation } from '@/shared/endpoints/lessons'
import type { Id } from '@/shared/records/id'
import type { Member } from '@/shared/records/member'

let entering = new AbortController()
const entered = new Set<string>()

/** The window has been in this lesson, or is on its way there. */
export const isEntered = (lessonId: Id): boolean => entered.has(String(lessonId))

/**
 * For a call whose reply brings a lesson's token; cancels the one before. A late reply would put another lesson than
 * the one that is shown into the window's token, and that one would be ended.
 */
export function onlyEntry(lessonId?: Id): { signal: AbortSignal } {
  if (lessonId !== undefined) entered.add(String(lessonId))
  entering.abort()
  entering = new AbortController()
  return { signal: entering.signal }
}

/** `source` tells the service where the user comes from; 10 is the teacher's lesson page. For `config` see below. */
export const checkin = (lessonId: Id, source: number, config: object = onlyEntry(lessonId)) =>
  callService('POST', API.index.lesson_checkin, { lessonId, source }, config)

/**
 * Checks in with a lesson's or a classroom's code, and joins the class if necessary. With a `config` of its own it
 * leaves the check-in of the lesson that is shown alone.
 */
export const checkinByCode = (inviteCode: string, source: number, config: object = onlyEntry()) =>
  callService('POST', API.index.lesson_checkin, { source, inviteCode, joinIfNotIn: true }, config)

export const fetchClassroom = (id: Id) =>
  callService('GET', API.index.classroom_basic_info, { classroom_id: id })

/**
 * Returns undefined if the request fails. The pens' program runs on Windows only; elsewhere the class answers on its
 * phones.
 */
export async function getLesson() {
  const { data: lesson } = await callQuietly('GET', API.teacher.get_lesson, undefined)
  return lesson && { ...lesson, digitalPen: bridge.platform === 'win32' && Boolean(lesson.digitalPen) }
}

/** Returns undefined if the request fails. */
export const getClassroom = async (id: Id) => (await fetchClassroom(id)).data

/**
 * An invitation whose QR code is valid for a few seconds. Returns undefined if the service refuses, and throws
 * a `CallFailure` if the request fails or `cancelRequests` cancels it.
 */
export async function getDynamicInvitation(): Promise<Invitation | undefined> {
  session.isCancel = true
  const reply = await callService('GET', API.teacher.get_dynamic_invitation)
  if (!reply.ok && (reply.isNetworkError || reply.reason === 'cancelled')) throw reply
  if (!reply.data) return undefined
  const { qrContent } = reply.data
  return { qrContent, qrImage: await drawQrCode(qrContent), inviteCode: '' }
}

async function drawQrCode(text: string): Promise<string> {
  const { toDataURL } = await import('qrcode')
  return toDataURL(text, {
    type: 'image/jpeg',
    errorCorrectionLevel: 'H',
    rendererOpts: { quality: 0.8 },
    margin: 3,
    // Sharp on a big screen: each module covers whole JPEG blocks, which keep their edges and compress well.
    scale: 16,
  })
}

const pageSize = 200
const maxPages = 50

/** Everybody who has checked in, in that order. Rejects with a `CallFailure`. */
export async function getCheckinList(meeting: boolean): Promise<Member[]> {
  const members = new Map<string, Member>()
  for (let page = 1; page <= maxPages; page++) {
    const reply = await callService('GET', API.teacher.get_checkin_list, {
      page_size: pageSize,
      current_page: page,
      meeting,
    })
    const items = unwrap(reply)?.items ?? []
    const before = members.size
    for (const item of items) if (item.identityId) members.set(String(item.identityId), memberOf(item))
    // A full page with nobody new: the service ignores the page number.
    if (items.length < pageSize || members.size === before) break
  }
  return [...members.values()]
}

/** One page of the check-in list, counted from 1. Logs a failure and returns undefined. */
export async function getCheckinPage(page: number, size: number, meeting: boolean) {
  const reply = await callService('GET', API.teacher.get_checkin_list, {
    page_size: size,
    current_page: page,
    meeting,
  })
  if (!reply.ok) console.error('[getCheckinList] exception:%s', reply.message)
  if (!reply.data) return undefined
  const { currentPage, totalNum, items } = reply.data
  return { currentPage, totalNum, members: (items ?? []).filter(item => item.identityId).map(memberOf) }
}

export const memberOf = ({ identityId, ...person }: CheckedIn): Member => ({
  joined: false,
  video: false,
  audio: false,
  ...person,
  id: identityId,
  uid: identityId,
  active: false,
})
