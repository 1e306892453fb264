/**
 * The service's calls about a lesson. Only the check-in names one; all others are about the lesson that the
 * window's token names since then.
 */
import type { Roles } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import type { Classroom, Lesson, OnLessonClassroom, University } from '@/shared/records/lesson'
import type { Member } from '@/shared/records/member'
import { API } from '../api'
import { request } from '../request'
import { session } from '../session'

export interface LessonCheckin {
  /** Proves the check-in to the lesson socket. */
  lessonToken: string
  /** Who the user is in this lesson. */
  identityId?: Id
  role?: Roles
  isGuest?: boolean
  identityName?: string
  identityNumber?: string
}

/** `source` tells the service where somebody comes from; 10 is the teacher's lesson page. */
export const checkin = (lessonId: Id, source: number) =>
  request.post<LessonCheckin>(API.index.lesson_checkin, { lessonId, source })

/** What a code has opened. Of a lesson that an older client teaches only the last three are there. */
export interface JoinedLesson extends OnLessonClassroom {
  addin_v?: number
  is_teacher?: boolean
  lesson_id?: Id
}

/** Comes in by a lesson's or a classroom's code. Whoever is not in the class yet joins it. */
export const checkinByCode = (inviteCode: string, source: number) =>
  request.post<JoinedLesson>(API.index.lesson_checkin, { source, inviteCode, joinIfNotIn: true })

/** Nothing when the service doesn't tell. */
async function read<Data>(url: string, params?: object): Promise<Data | undefined> {
  const reply = await request.get<Data | null>(url, params).catch(() => undefined)
  return (reply?.code === 0 && reply.data) || undefined
}

export const getLesson = () => read<Lesson>(API.teacher.get_lesson)
export const getClassroom = (id: Id) => read<Classroom>(API.index.classroom_basic_info, { classroom_id: id })
export const getUniversity = () => read<Partial<University>>(API.teacher.get_university)

export type Invitation = Pick<Lesson, 'qrImage' | 'qrContent' | 'inviteCode'>
export const getInvitation = () => read<Invitation>(API.teacher.get_invitation)

/** The text of a QR code that is good for a few seconds. `cancelRequests` ends the call. */
export function getDynamicInvitation() {
  session.isCancel = true
  return request.get<{ qrContent: string } | null>(API.teacher.get_dynamic_invitation)
}

type CheckedIn = Pick<Member, 'name' | 'avatar' | 'schoolNumber' | 'role'> &
  Partial<Pick<Member, 'joined' | 'video' | 'audio'>> & { identityId: Id }

const pageSize = 200

/** Everybody who has checked in, in that order. Fails when the service can't be asked. */
export async function getCheckinList(meeting: boolean): Promise<Member[]> {
  const members: Member[] = []
  for (let page = 1; ; page++) {
    const reply = await request.get<{ items?: CheckedIn[] } | null>(API.teacher.get_checkin_list, {
      page_size: pageSize,
      current_page: page,
      meeting,
    })
    const items = reply?.data?.items ?? []
    members.push(...items.map(memberOf))
    if (items.length < pageSize) return members
  }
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
