/** Local files to teach from. */
export interface Channels {
  calls: {
    /** Shows the system's file chooser. Null if the teacher cancels. */
    'choose-courseware': (options: { title: string }) => ChosenFile | null
    /** Copies a chosen PDF for the lesson. False if the file is gone before that is done. */
    'copy-courseware': (url: string) => boolean
  }
}

export interface ChosenFile {
  name: string
  path: string
  isReadable: boolean
  /** Only of a PDF, which the page shows itself. It answers requests for parts. */
  url?: string
}
