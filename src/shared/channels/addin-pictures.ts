/** Pictures that the presentation add-in reads from files to put them on a slide, or writes. */
export interface Channels {
  calls: {
    /** Writes a picture into the add-in's folder and returns its path. */
    'save-addin-picture': (picture: { type: PictureType; content: Uint8Array }) => string
    /** The same with a picture from the web; null if it cannot be had. */
    'download-addin-picture': (address: string) => DownloadedPicture | null
    /** A slide as the add-in on macOS has exported it; null if it is not there. */
    'read-exported-picture': (path: string) => Uint8Array<ArrayBuffer> | null
  }
}

export type PictureType = 'png' | 'jpeg'

interface DownloadedPicture {
  path: string
  /** The MIME type, if the server names one. */
  type: string
  content: Uint8Array<ArrayBuffer>
}
