import type { CollectionDeck } from '../records/collection'
import type { Id } from '../records/id'

export interface LibraryFolder {
  id: Id
  title: string
}

export interface LibraryDeck {
  id: Id
  title: string
  cover?: string
  /** Of the export that produced the deck. */
  version: number
}

export interface LibraryLevel {
  directory?: LibraryFolder[]
  collections?: LibraryDeck[]
}

export interface Endpoints {
  /** Without a folder, the top level. */
  'GET /v/cards/own_collections': { request: { directory_id?: Id }; reply: LibraryLevel }
  'POST /api/web_lesson/collection_info/': {
    request: { collection_id: Id; is_web: true }
    reply: { slides: CollectionDeck }
  }
}
