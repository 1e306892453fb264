/*
 * Builds the options with which a microphone, a camera or a shared screen is produced, from the
 * room's settings and from whether the codec is VP9. VP9 gets a single encoding with a scalability
 * mode, while other codecs describe their layers by how far the picture is scaled down.
 */
import type { ProducerOptions } from 'mediasoup-client/types'
import type { RoomOptions } from './room-types'

type Options = Pick<RoomOptions, 'avatar' | 'svc' | 'useSimulcast' | 'useSharingSimulcast'>

/** Has the browser put DSCP marks on a sender's packets. It belongs on the first encoding only. */
const marked = { networkPriority: 'high' } as const
const codecOptions = { videoGoogleStartBitrate: 1000 }

export const microphoneOptions = ({ avatar }: Options): ProducerOptions => ({
  encodings: [marked],
  codecOptions: { opusStereo: true, opusDtx: true },
  appData: { avatar },
})

export function cameraOptions(
  { useSimulcast, svc = 'S3T3', avatar }: Options,
  isVP9: boolean,
): ProducerOptions {
  // Without simulcast the library's defaults apply, and the avatar isn't sent along either.
  if (!useSimulcast) return {}
  // By default VP9 sends one stream in mode S3T3_KEY. Any other codec sends three, so a 1280x720
  // picture goes out as 320x180, 640x360 and 1280x720.
  const encodings = isVP9
    ? [{ scalabilityMode: `${svc}_KEY`, ...marked }]
    : [{ scaleResolutionDownBy: 4, ...marked }, { scaleResolutionDownBy: 2 }, { scaleResolutionDownBy: 1 }]
  return { encodings, codecOptions, appData: { avatar } }
}

export function screenOptions(
  { useSharingSimulcast, svc = 'S3T3' }: Options,
  isVP9: boolean,
): ProducerOptions {
  const appData = { share: true }
  if (!useSharingSimulcast) return { appData }
  const layers = isVP9 ? { scalabilityMode: svc } : { scaleResolutionDownBy: 1 }
  return { encodings: [{ ...layers, dtx: true, ...marked }], codecOptions, appData }
}
