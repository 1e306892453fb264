/*
 * Joins the media control routes and the `sendingMedia` behaviour into one area.
 */
import type { Area } from '../../core/area'
import { sfuRoutes } from './console'
import { sendingMedia } from './sending-media'

export const sfu: Area = { routes: sfuRoutes, behaviours: { sendingMedia } }
