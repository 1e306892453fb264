import type { FileType } from '../constants'

export interface MediaInfo {
  /** The playable address. */
  URL?: string
  Title?: string
  Course?: string
  Chapter?: string
  Lecturer?: string
  College?: string
  file_type?: FileType
  /** A video's addresses in standard and in high quality. */
  URLS?: { quality10?: string[]; quality20?: string[] }
}

export interface Endpoints {
  'GET /api/OVVideoInfo': { request: { id: string }; reply: MediaInfo }
}
