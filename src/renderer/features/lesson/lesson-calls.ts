/**
 * The service's calls about a lesson. Only the check-in names one; all others apply to the lesson that the
 * check-in put into the window's bearer token.
 */
import type { Roles } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import type { Classroom, Lesson, OnLessonClassroom, University } from '@/shared/records/lesson'
import type { Member } from '@/shared/records/member'
import { API } from '@/renderer/common/api'
import { request } from '@/renderer/common/request'
import { session } from '@/renderer/common/session'

export interface LessonCheckin {
  /** Proves the check-in to the lesson socket. */
  lessonToken: string
  /** The user's identity in this lesson. */
  identityId?: Id
  role?: Roles
  isGuest?: boolean
  identityName?: string
  identityNumber?: string
}

/** `source` tells the service where the user comes from; 10 is the teacher's lesson page. */
export const checkin = (lessonId: Id, source: number) =>
  request.post<LessonCheckin>(API.index.lesson_checkin, { lessonId, source })

/** The lesson behind a code. For one that an older client teaches, only these three fields are set. */
export interface JoinedLesson extends OnLessonClassroom {
  addin_v?: number
  is_teacher?: boolean
  lesson_id?: Id
}

/** Checks in with a lesson's or a classroom's code, and joins the class if necessary. */
export const checkinByCode = (inviteCode: string, source: number) =>
  request.post<JoinedLesson>(API.index.lesson_checkin, { source, inviteCode, joinIfNotIn: true })

/** Returns undefined if the request fails. */
async function read<Data>(url: string, params?: object): Promise<Data | undefined> {
  const reply = await request.get<Data | null>(url, params).catch(() => undefined)
  return (reply?.code === 0 && reply.data) || undefined
}

export const getLesson = () => read<Lesson>(API.teacher.get_lesson)
export const getClassroom = (id: Id) => read<Classroom>(API.index.classroom_basic_info, { classroom_id: id })
export const getUniversity = () => read<Partial<University>>(API.teacher.get_university)

export type Invitation = Pick<Lesson, 'qrImage' | 'qrContent' | 'inviteCode'>
export const getInvitation = () => read<Invitation>(API.teacher.get_invitation)

/**
 * An invitation whose QR code is valid for a few seconds. Returns undefined if the service refuses, and throws
 * if the request fails or `cancelRequests` cancels it.
 */
export async function getDynamicInvitation(): Promise<Invitation | undefined> {
  session.isCancel = true
  const reply = await request.get<{ qrContent: string } | null>(API.teacher.get_dynamic_invitation)
  if (reply?.code !== 0 || !reply.data) return undefined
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

type CheckedIn = Pick<Member, 'name' | 'avatar' | 'schoolNumber' | 'role'> &
  Partial<Pick<Member, 'joined' | 'video' | 'audio'>> & { identityId: Id }

const pageSize = 200
const maxPages = 50

/** Everybody who has checked in, in that order. Returns undefined if the service refuses; throws on a failure. */
export async function getCheckinList(meeting: boolean): Promise<Member[] | undefined> {
  const members = new Map<string, Member>()
  for (let page = 1; page <= maxPages; page++) {
    const reply = await request.get<{ items?: CheckedIn[] } | null>(API.teacher.get_checkin_list, {
      page_size: pageSize,
      current_page: page,
      meeting,
    })
    if (reply?.code !== 0) return undefined
    const items = reply.data?.items ?? []
    const before = members.size
    for (const item of items) if (item.identityId) members.set(String(item.identityId), memberOf(item))
    // A full page with nobody new: the service ignores the page number.
    if (items.length < pageSize || members.size === before) break
  }
  return [...members.values()]
}

const memberOf = ({ identityId, ...person }: CheckedIn): Member => ({
  joined: false,
  video: false,
  audio: false,
  ...person,
  id: identityId,
  uid: identityId,
  active: false,
})
