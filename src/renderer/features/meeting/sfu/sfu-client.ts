import { shallowRef } from 'vue'
import type { SfuRoomClient } from './sfu-room-client'

/** The room client of the window's meeting on the self-hosted SFU. Tiles take their tracks from it. */
export const sfuClient = shallowRef<SfuRoomClient>()
