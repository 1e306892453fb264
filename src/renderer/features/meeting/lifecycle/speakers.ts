/** The store's `speakers`: who is in the meeting, and with which devices. */
import { deployment } from '@/shared/deployment'
import type { Participant } from '@/shared/endpoints/meeting'
import { sameId, type Id } from '@/shared/records/id'
import { isDirectorWindow, type Speaker } from '@/shared/records/meeting'
import { useStore } from '@/store'

export type JoiningUser = Pick<Speaker, 'uid'> & Partial<Speaker>

/** The service, the sockets and both engines all name the user by identity id. */
export function localId(): Id {
  const { user } = useStore().state
  return user?.identityId ?? user?.id ?? 0
}

export const speakerOf = (id: Id) => useStore().state.speakers.find(speaker => sameId(speaker.id, id))

const sortsFirst = (role?: string) => ['teacher', 'lecturer', 'collaborator'].includes(role ?? '')

const noConsumers = () =>
  useStore().state.meetingSDK === 'local' && { audioConsumer: null, videoConsumer: null }

/** Does nothing if the participant is not listed or nothing would change. */
export function updateSpeaker(id: Id, changes: Partial<Speaker>): void {
  const { state, dispatch } = useStore()
  const speaker = speakerOf(id)
  if (!speaker) return
  const changed = { ...speaker, ...changes, ...(changes.audio === false && { active: false }) }
  const fields = Object.keys(changed) as (keyof Speaker)[]
  if (fields.every(field => changed[field] === speaker[field])) return
  dispatch('setSpeakers', state.speakers.with(state.speakers.indexOf(speaker), changed))
}

export interface DeviceChange {
  id: Id
  type: 'audio' | 'video'
  value: boolean
}

/** A participant who is not listed yet is looked for once more, on the caller's timer. */
export function updateMeetingStatus(
  { id, type, value }: DeviceChange,
  after: (milliseconds: number, step: () => void) => unknown,
): void {
  const update = () => updateSpeaker(id, { [type]: value })
  if (speakerOf(id)) update()
  else after(1000, update)
}

function knownPerson(id: Id): { name: string; avatar?: string } | undefined {
  const { members, teacher } = useStore().state
  const member = members.find(one => sameId(one.id, id))
  return (
    member ??
    (teacher && [teacher.userId, teacher.identityId].some(one => sameId(one, id)) ? teacher : undefined)
  )
}

/** Lists a participant once. Only the lesson socket ("ws") corrects name, picture and role of a listed one. */
export function joinUser(user: JoiningUser, source: 'SDK' | 'ws'): void {
  const { state, dispatch } = useStore()
  const { uid, role, video = false, audio = false, joined = true } = user
  const { name = '', avatar } = (user.name ? user : knownPerson(uid)) ?? user
  const listed = speakerOf(uid)
  if (isDirectorWindow(uid) || (listed && source !== 'ws')) return
  const speaker = listed
    ? { ...listed, name, avatar, role }
    : { id: uid, uid, name, avatar, role, video, audio, active: false, joined, ...noConsumers() }
  const { speakers } = state
  // The engine usually reports a teacher before the socket names the role.
  if (sortsFirst(role) && !sortsFirst(listed?.role)) {
    dispatch('setSpeakers', [speaker, ...speakers.filter(other => other !== listed)])
  } else {
    dispatch(
      'setSpeakers',
      listed ? speakers.with(speakers.indexOf(listed), speaker) : [...speakers, speaker],
    )
  }
}

export function userLeave({ uid }: { uid: Id }): void {
  const { state, dispatch } = useStore()
  const others = state.speakers.filter(({ id }) => !sameId(id, uid))
  if (others.length < state.speakers.length) dispatch('setSpeakers', others)
  const member = state.members.find(({ id }) => sameId(id, uid))
  if (member) dispatch('mergeMembers', [{ ...member, joined: false }])
}

/**
 * Merges one of the service's lists. Of a listed participant only the description changes: the engine knows the
 * devices better than a reply that has been on its way, and the record holds the media handles.
 */
export function mergeParticipants(items: (Participant & { meetingUID?: Id })[]): void {
  if (!items.length) return
  const { state, dispatch } = useStore()
  const speakers: Speaker[] = [...state.speakers]
  for (const { identityId: id, meetingUID, name, avatar = '', role, video, audio } of items) {
    const place = speakers.findIndex(speaker => sameId(speaker.id, id))
    const listed = speakers[place]
    const uid = meetingUID ?? listed?.uid ?? id
    const description = { uid, name, role, avatar: avatar?.length >= 10 ? avatar : deployment.defaultAvatar }
    if (listed) speakers[place] = { ...listed, ...description }
    else speakers.push({ id, ...description, video, audio, active: false, joined: true, ...noConsumers() })
  }
  dispatch('setSpeakers', speakers)
}

/** The participants in `always` and those with a device on; microphones first, otherwise in the list's order. */
export const activeSpeakersOf = (speakers: readonly Speaker[], always: (Id | undefined)[]): Speaker[] =>
  speakers
    .filter(({ id, audio, video }) => audio || video || always.some(other => sameId(other, id)))
    .sort((one, other) => Number(other.audio) - Number(one.audio))
