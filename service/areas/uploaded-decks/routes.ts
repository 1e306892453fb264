/*
 * Takes in decks and papers as JSON records and sorts them into folders. Each upload is first
 * checked against the session, then put at the front of its list under a new id. Decks are stored
 * without an owner, papers with their uploader's id. Folder changes for both libraries go through
 * one handler, which first works out from `cid` which lists it has to change.
 */
import { libraryIds, type UploadedDeck, type UploadedPaper } from '@/shared/endpoints/uploaded-decks'
import type { CollectionDeck } from '@/shared/records/collection'
import { sameId, type Id } from '@/shared/records/id'
import { ServiceError } from '../../core/errors'
import type { Router, SignedInCall } from '../../core/router'
import { decksOf, foldersOf } from '../courseware-library/library'
import { libraryOf, type Question } from '../papers/papers'
import { invalid } from '../presentations/presentations'

/**
 * Compared with the trimmed title's length in UTF-16 units: 64 common Chinese characters fit, 65
 * don't.
 */
const longestTitle = 64

interface Folder {
  id: Id
  title: string
}

/**
 * Returns the stored object itself, so a caller that changes it changes the library. Throws if no
 * folder has the id.
 */
const findFolder = <Stored extends Folder>(folders: Stored[], id: unknown): Stored => {
  const folder = folders.find(one => sameId(one.id, id as Id))
  if (!folder) throw invalid('文件夹不存在')
  return folder
}

/** The folders and the contents of the library that the request names. */
function libraryNamed({ world, person, number }: SignedInCall) {
  // The collection isn't divided by person: `contents` is the whole list, and the empty `owner`
  // adds nothing to a new folder.
  if (number('cid') === libraryIds.collection)
    return { folders: foldersOf(world), contents: decksOf(world), ids: 'collection_ids', owner: {} }
  if (number('cid') !== libraryIds.paper) throw invalid('资料库不存在')
  const { folders, papers } = libraryOf(world)
  const isOwn = ({ ownerId }: { ownerId: number }) => ownerId === person.id
  const owner = { ownerId: person.id, createTime: Date.now() }
  // The filtered array is new but holds the stored papers, so setting folderId on one of them
  // changes the library. Ids of other people's papers find no match in it.
  return { folders, contents: papers.filter(isOwn), ids: 'paper_ids', owner }
}

/**
 * Moves contents, renames a folder or creates one, depending on `op`; whatever is neither move nor
 * update creates. Answers with the id and title of the folder concerned.
 */
function changeFolder(call: SignedInCall): { directory_id: Id; directory_title: string } {
  const { folders, contents, ids, owner } = libraryNamed(call)
  const { world, request, text } = call
  // Has to come before the title check, because a move needs no title in the request.
  if (text('op') === 'move') {
    const folder = findFolder(folders, request.fields['target_directory_id'])
    const moved = request.fields[ids] as Id[]
    // Ids that match nothing in `contents` are passed over without an error.
    for (const item of contents) if (moved.some(id => sameId(id, item.id))) item.folderId = Number(folder.id)
    return { directory_id: folder.id, directory_title: folder.title }
  }

  const title = text('title').trim()
  if (!title || title.length > longestTitle) throw invalid('文件夹名称不合法')
  if (text('op') === 'update') {
    const folder = findFolder(folders, request.fields['directory_id'])
    folder.title = title
    return { directory_id: folder.id, directory_title: title }
  }
  const folder = { id: world.newId(), title, ...owner }
  ;(folders as Folder[]).unshift(folder)
  return { directory_id: folder.id, directory_title: title }
}

/** These records name their sender by the session instead of a header. */
function checkSender({ person, session }: SignedInCall, { UserID, Auth }: UploadedPaper): void {
  // Runs before anything is stored, so a mismatch leaves the library as it was.
  if (!sameId(UserID, person.id) || Auth !== session.sid) throw new ServiceError(403, '登录信息不匹配')
}

/** Only choices and polls can be taken here. Their text is in the slide's pictures. */
function questionsOf({ Slides }: UploadedPaper): Question[] {
  return Slides.flatMap(({ Problem, Shapes = [] }) => {
    const options = Problem?.Bullets?.map(({ Label }) => Label) ?? []
    // Only the first entry of Answer counts: with the labels A, B and C, an answer of B gives 1.
    // If no label matches, indexOf gives -1 and the question is stored without an `answer` field.
    const answer = options.indexOf(Problem?.Answer?.[0] ?? '')
    const pictures = Shapes.flatMap(({ URL }) => URL ?? [])
    // Slides without options are dropped, so there can be fewer questions than slides.
    return options.length > 0 ? [{ body: '', pictures, options, ...(answer >= 0 && { answer }) }] : []
  })
}

/** What a teacher uploads from the presentation program, and the folders for it. */
export function uploadRoutes(routes: Router): void {
  routes.signedIn('GET', '/v/quiz/own_papers', ({ world, person }) => ({
    directory: libraryOf(world)
      .folders.filter(({ ownerId }) => ownerId === person.id)
      .map(({ id, title }) => ({ id, title })),
  }))

  routes.signedIn('POST', '/api/cop/change_directory', changeFolder)

  routes.signedIn('POST', '/api/new_collection', call => {
    const record = call.request.body as UploadedDeck
    checkSender(call, record)
    const { Title, Width = 0, Height = 0, Masters, Version } = record
    // An upload may leave out Shapes; the stored slide then has an empty array.
    const Slides = record.Slides.map(slide => ({ ...slide, Shapes: slide.Shapes ?? [] }))
    const deck = { Title, Width, Height, Masters, Version, Slides } as CollectionDeck
    const id = call.world.newId()
    // The version is kept twice, as a number beside the deck and as it was sent inside it.
    decksOf(call.world).unshift({ id, version: Number(Version), deck })
    return { ID: id }
  })

  routes.signedIn('POST', '/api/new_paper', call => {
    const record = call.request.body as UploadedPaper
    checkSender(call, record)
    const id = call.world.newId()
    // A new paper has no folderId until a move sets one.
    libraryOf(call.world).papers.unshift({
      id,
      ownerId: call.person.id,
      title: record.Title ?? '',
      createTime: Date.now(),
      questions: questionsOf(record),
    })
    return { paperID: id }
  })
}
