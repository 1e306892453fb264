import { useTimers } from '@/renderer/common/use-timers'
import type { Speaker } from '@/shared/records/meeting'
import { onScopeDispose, type Ref } from 'vue'
import { sfuClient } from '../sfu/sfu-client'
import { isLocalMember } from './local-member'
import { _setTracks } from './set-tracks'

const producerRetryDelay = 3000

export const getConsumer = (id?: string) => (id ? sfuClient.value?.getConsumers().get(id) : undefined)
const getProducer = () => sfuClient.value?.getProducer().video

/** Shows a member's camera from the SFU. A remote camera is received only while it is attached. */
export function sfuTrackMixin(member: () => Speaker, surface: Readonly<Ref<HTMLElement | null>>) {
  const { after } = useTimers()
  /** Releases the held camera, or cancels the wait for the own one. */
  let release: (() => void) | undefined

  function releaseVideo(): void {
    release?.()
    release = undefined
  }

  function initLocalVideo(): void {
    const { id, video, videoConsumer } = member()
    const element = surface.value
    const client = sfuClient.value
    if (!(element instanceof HTMLVideoElement)) return

    // Released last, so that binding the same camera again does not interrupt it.
    const releasePrevious = release
    release = undefined
    if (!client || !video) {
      _setTracks(element)
    } else if (isLocalMember(id)) {
      const producer = getProducer()
      if (producer) _setTracks(element, producer)
      else release = after(producerRetryDelay, initLocalVideo)
    } else {
      const consumer = getConsumer(videoConsumer?.id)
      if (consumer) release = client.holdVideo(consumer.id)
      _setTracks(element, consumer)
    }
    releasePrevious?.()
  }

  onScopeDispose(releaseVideo)
  return { initLocalVideo }
}
