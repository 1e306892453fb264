import type { UpdaterStatus } from '../constants'

type Status = typeof UpdaterStatus

/** A version that the update feed offers. */
export interface UpdateInfo {
  version: string
  /** Lines, separated by ";". */
  releaseNotes?: string
  releaseName?: string
  /** ISO 8601. */
  releaseDate?: string
}

/** Sizes in bytes; `percent` goes from 0 to 100 with fractions. */
export interface DownloadProgress {
  total: number
  transferred: number
  percent: number
  bytesPerSecond: number
}

/** The updater's state. A failed check sends no message, a failed download its last progress, below 100 %. */
export type UpdateMessage =
  | { status: Status['CHECKING']; info?: undefined }
  | { status: Status['AVAILABLE'] | Status['NOAVAILABLE'] | Status['DOWNLOADED']; info: UpdateInfo }
  | { status: Status['DOWNLOAD']; info: DownloadProgress }
