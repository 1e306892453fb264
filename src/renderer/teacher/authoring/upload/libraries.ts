/** The two libraries to which a presentation can be uploaded. */
import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import type { PlainKey } from '@/renderer/ui/i18n'
import type { ToMacAddin } from '@/shared/addin-messages'
import type { LibsType } from '@/shared/constants'
import type { LibraryLevel } from '@/shared/endpoints/courseware-library'
import { libraryIds } from '@/shared/endpoints/uploaded-decks'
import type { AddinLibs } from '@/shared/records/addin'
import type { Id } from '@/shared/records/id'
import { deckRecord, paperRecord, type Sender } from './uploaded-records'

/**
 * Holds what differs between the libraries, so that code given one of them need not ask which it
 * is: `useFolders`, for instance, takes just `cid` and `fetchFolders`.
 */
export interface Library {
  cid: 1 | 2
  title: PlainKey
  intro: PlainKey
  root: PlainKey
  uploaded: PlainKey
  uploadOp: 'uploadcollection' | 'uploadpaper'
  localFiles: ToMacAddin<'clearlocalfiles'>['type']
  fetchFolders(): Promise<CallResult<LibraryLevel>>
  /** Returns the new deck's or paper's id. */
  save(libs: AddinLibs, sender: Sender): Promise<CallResult<Id>>
  move(id: Id, folderId: Id): Promise<CallResult<unknown>>
}

/**
 * Brings the replies of both services to one shape. A success keeps only the id that `read` picks;
 * a failure passes through unchanged, so its details are still there for the caller.
 */
const idOf = <Data>(reply: CallResult<Data>, read: (data: Data) => Id): CallResult<Id> =>
  reply.ok ? { ok: true, data: read(reply.data) } : reply

/**
 * The part of a move that both libraries share; each adds its own `cid` and list of ids. `as
 * const` keeps `op` the literal 'move' instead of any string.
 */
const moveTo = (folderId: Id) =>
  ({ op: 'move', source_directory_id: 0, target_directory_id: folderId }) as const

/**
 * The `Record` type demands an entry for each `LibsType`, so a new kind of library does not
 * compile until it is described here.
 */
export const libraries: Record<LibsType, Library> = {
  collection: {
    cid: libraryIds.collection,
    title: 'addin.UploadCollection',
    intro: 'addin.CollectionLibsIntro',
    root: 'addin.CollectionLib',
    uploaded: 'addin.UploadedToCollectionLib',
    uploadOp: 'uploadcollection',
    localFiles: 'cards',
    fetchFolders: () => callService('GET', API.addin.get_own_collections, {}),
    // Without a `collection` in `libs`, the record is built from an empty object. The id comes
    // back as `ID` here, but as `paperID` for a paper.
    save: async ({ collection = {} }, sender) =>
      idOf(
        await callService('POST', API.addin.new_collection, deckRecord(collection, sender)),
        ({ ID }) => ID,
      ),
    // The endpoint takes a list, so the single id is wrapped in one. The list's name must go with
    // the `cid`: `collection_ids` here, `paper_ids` for papers.
    move: (id, folderId) =>
      callService('POST', API.addin.change_directory, {
        ...moveTo(folderId),
        cid: libraryIds.collection,
        collection_ids: [id],
      }),
  },
  paper: {
    cid: libraryIds.paper,
    title: 'addin.UploadPaper',
    intro: 'addin.PapersLibIntro',
    root: 'addin.PapersLib',
    uploaded: 'addin.UploadedToPapersLib',
    uploadOp: 'uploadpaper',
    localFiles: 'paper',
    fetchFolders: () => callService('GET', API.addin.get_own_papers),
    save: async ({ paper = {} }, sender) =>
      idOf(
        await callService('POST', API.addin.new_papers, paperRecord(paper, sender)),
        ({ paperID }) => paperID,
      ),
    move: (id, folderId) =>
      callService('POST', API.addin.change_directory, {
        ...moveTo(folderId),
        cid: libraryIds.paper,
        paper_ids: [id],
      }),
  },
}
