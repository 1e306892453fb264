import type { ProducerOptions } from 'mediasoup-client/types'
import type { RoomOptions } from './room-types'

type Options = Pick<RoomOptions, 'avatar' | 'svc' | 'useSimulcast' | 'useSharingSimulcast'>

const codecOptions = { videoGoogleStartBitrate: 1000 }

export const microphoneOptions = ({ avatar }: Options): ProducerOptions => ({
  codecOptions: { opusStereo: true, opusDtx: true },
  appData: { avatar },
})

export function cameraOptions({ useSimulcast, svc = 'S3T3', avatar }: Options, isVP9: boolean): ProducerOptions {
  if (!useSimulcast) return {}
  const encodings = isVP9
    ? [{ scalabilityMode: `${svc}_KEY` }]
    : [4, 2, 1].map(scaleResolutionDownBy => ({ scaleResolutionDownBy }))
  return { encodings, codecOptions, appData: { avatar } }
}

export function screenOptions({ useSharingSimulcast, svc = 'S3T3' }: Options, isVP9: boolean): ProducerOptions {
  const appData = { share: true }
  if (!useSharingSimulcast) return { appData }
  const layers = isVP9 ? { scalabilityMode: svc } : { scaleResolutionDownBy: 1 }
  return { encodings: [{ ...layers, dtx: true }], codecOptions, appData }
}
