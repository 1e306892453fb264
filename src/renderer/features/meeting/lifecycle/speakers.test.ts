// @vitest-environment jsdom
import { deployment } from '@/shared/deployment'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { beforeEach, expect, it } from 'vitest'
import { activeSpeakersOf, joinUser, mergeParticipants, updateSpeaker } from './speakers'

await connectStore(inMemoryPage(createMasterStore()).bridge)
const { state, dispatch } = useStore()
const names = (speakers = state.speakers) => speakers.map(({ name }) => name)

beforeEach(() => dispatch('setSpeakers', []))

it('lists a participant once, teachers first, also when the engine reports them before the socket', () => {
  joinUser({ uid: 1, name: 'Mia' }, 'ws')
  joinUser({ uid: '2', name: 'guest', audio: true }, 'SDK')
  joinUser({ uid: '1', name: 'other' }, 'SDK')
  // Chen was listed second as a guest without a role, so the lecturer role moves the entry to the
  // front and keeps the audio that the engine reported. Zhao then goes before Chen, and repeating
  // Chen's join replaces the entry in place.
  joinUser({ uid: 2, name: 'Chen', role: 'lecturer' }, 'ws')
  joinUser({ uid: 3, name: 'Zhao', role: 'collaborator' }, 'ws')
  joinUser({ uid: 2, name: 'Chen', role: 'lecturer' }, 'ws')
  expect(names()).toEqual(['Zhao', 'Chen', 'Mia'])
  expect(state.speakers[1]).toMatchObject({ audio: true })
})

it('keeps the media and the device state of a listed participant when a list arrives', () => {
  joinUser({ uid: '1', name: 'old', video: true }, 'SDK')
  updateSpeaker(1, { videoConsumer: { id: 'camera', track: null as never } })
  const off = { audio: false, video: false }
  // The video: false here does not reach participant 1, whose switched-on camera stays. An avatar
  // of fewer than 10 characters, such as x.png with 5, gives way to the default.
  mergeParticipants([
    { identityId: 1, name: 'Mia', ...off },
    { identityId: 2, name: 'Leo', avatar: 'x.png', ...off },
  ])
  expect(state.speakers).toMatchObject([
    { name: 'Mia', video: true, videoConsumer: { id: 'camera' } },
    { name: 'Leo', avatar: deployment.defaultAvatar },
  ])
})

it('shows the teacher, the user and those with a device on, microphones first', () => {
  joinUser({ uid: 1, name: 'teacher' }, 'ws')
  joinUser({ uid: 2, name: 'camera', video: true }, 'ws')
  joinUser({ uid: 3, name: 'muted', audio: true }, 'ws')
  joinUser({ uid: 4, name: 'me' }, 'ws')
  joinUser({ uid: 5, name: 'microphone', audio: true }, 'ws')
  updateSpeaker(3, { active: true })
  updateSpeaker(3, { audio: false })
  expect(state.speakers[2]).toMatchObject({ active: false })
  // The ids '1' and 4 keep the teacher and the user in without a device; participant 3 has just
  // switched off and drops out. The sort is stable, so those without a microphone stay in list
  // order.
  expect(names(activeSpeakersOf(state.speakers, ['1', 4]))).toEqual(['microphone', 'teacher', 'camera', 'me'])
})
