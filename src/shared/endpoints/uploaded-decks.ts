import type { DeckBox, DeckEffect, DeckMaster, DeckProblem, DeckSlide } from '../records/collection'
import type { Id } from '../records/id'
import type { LibraryFolder } from './courseware-library'

/** The libraries to which a presentation can be uploaded, as the service numbers them. */
export const libraryIds = { collection: 1, paper: 2 } as const

interface FolderChange {
  op: 'create' | 'update' | 'move'
  cid: 1 | 2
  title?: string
  /** For "update". */
  directory_id?: Id
  /** For "move": where to, and what. 0 is the top level. */
  source_directory_id?: Id
  target_directory_id?: Id
  collection_ids?: Id[]
  paper_ids?: Id[]
}

export interface UploadedShape extends DeckBox {
  ID?: Id
  URL?: string
  ShapeType?: number | string
  Type?: number | string
  ShapeEffects?: DeckEffect[]
}

export type UploadedProblem = Omit<DeckProblem, 'Blanks' | 'Bullets'> & {
  /** As the add-in writes them. */
  Blanks?: unknown
  Bullets?: (DeckBox & { Label: string })[]
  IsAnonymous?: true
}

interface UploadedRecord {
  Title?: string
  Width?: number
  Height?: number
  UserID?: Id
  /** The session. Never log it. */
  Auth: string
  Version: string
  Language: string
}

export interface UploadedPaper extends UploadedRecord {
  Slides: { Problem?: UploadedProblem; Shapes?: UploadedShape[] }[]
}

export interface UploadedDeck extends UploadedRecord {
  Masters?: DeckMaster[]
  Slides: (Omit<DeckSlide, 'Shapes' | 'Problem'> & UploadedPaper['Slides'][number])[]
}

export interface Endpoints {
  'GET /v/quiz/own_papers': { reply: { directory?: LibraryFolder[] } }
  'POST /api/cop/change_directory': {
    request: FolderChange
    reply: { directory_id?: Id; directory_title?: string } | null
  }
  'POST /api/new_collection': { request: UploadedDeck; reply: { ID: Id } }
  'POST /api/new_paper': { request: UploadedPaper; reply: { paperID: Id } }
}
