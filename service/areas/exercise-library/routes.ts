/*
 * Serves two fixed problem libraries to signed-in callers: it names them, gives their folder trees
 * and pages through their problems. Each route that works on one library goes through catalogueOf,
 * which turns away an id that doesn't fit its uv_id. The three problem listings share pageOf and
 * differ only in the test that they hand it.
 */
import type { ExerciseFolder, ExercisePage } from '@/shared/endpoints/exercise-library'
import { ServiceError } from '../../core/errors'
import type { Router, SignedInCall } from '../../core/router'
import type { Storage } from '../../storage/storage'
import { ensureMedia } from '../media-library/library'
import { pictures } from './markup'
import { folders, ownLibrary, problems, schoolLibrary, type StoredProblem } from './problems'

const { mechanics, oscillation, maths, programming, statistics } = folders
/**
 * Keyed by library id. The oscillation folder is nested in a copy of mechanics, so the shared
 * folder object stays flat.
 */
const catalogues = new Map<number, { name: string; uvId: number; folders: ExerciseFolder[] }>([
  [
    ownLibrary,
    { name: '我的题库', uvId: 0, folders: [{ ...mechanics, inside_folders: [oscillation] }, maths] },
  ],
  [schoolLibrary, { name: '云岭大学公共题库', uvId: 88, folders: [programming, statistics] }],
])

/**
 * Flattens a folder tree depth first, each folder before its inner ones: mechanics gives
 * mechanics, then oscillation.
 */
const withInner = (folder: ExerciseFolder): ExerciseFolder[] => [
  folder,
  ...(folder.inside_folders ?? []).flatMap(withInner),
]

/**
 * Reduces markup to what a search compares: "<p>A &amp; B</p>" becomes "a & b". A missing body
 * counts as empty text.
 */
const textOf = (markup = '') =>
  markup
    .replace(/<[^>]*>/g, '')
    .replaceAll('&amp;', '&')
    .toLowerCase()

async function storeFiles(storage: Storage): Promise<void> {
  const drawn = Object.entries(pictures)
  await Promise.all([
    ensureMedia(storage, '1002'),
    ...drawn.map(([key, picture]) => storage.ensure(key, 'image/svg+xml', () => picture)),
  ])
}

/** Teachers share the libraries, and nobody changes them here. */
export function exerciseRoutes(routes: Router): void {
  const base = '/c27/online_courseware/problem_library'

  function catalogueOf({ number }: SignedInCall) {
    // A missing uv_id counts as 0, which fits the teacher's own library, while the school library
    // needs its 88. A wrong pair gets the same 404 as an unknown id.
    const catalogue = catalogues.get(number('library_id') ?? 0)
    if (!catalogue || catalogue.uvId !== (number('uv_id') ?? 0)) throw new ServiceError(404, '题库不存在')
    return catalogue
  }

  async function pageOf(
    call: SignedInCall,
    fits: (problem: StoredProblem) => boolean,
  ): Promise<ExercisePage> {
    catalogueOf(call)
    const { service, number } = call
    const size = number('size') ?? 20
    // Pages count from 1: page 3 of size 20 starts at index 40. A page past the end is empty but
    // still carries the totals, so 45 matches always report 3 pages.
    const first = ((number('page') ?? 1) - 1) * size
    const found = problems.filter(problem => problem.libraryId === number('library_id') && fits(problem))
    // The pictures must be in storage before the page goes out, since the listed problems may show
    // them. If storing one fails, the call fails too.
    await storeFiles(service.storage)
    return {
      problems_list: found.slice(first, first + size).map(({ id, content }) => ({ problem_id: id, content })),
      total_count: found.length,
      total_pages: Math.ceil(found.length / size),
    }
  }

  routes.signedIn('GET', `${base}/get_all_instance_library_list/`, () => ({
    library_list: [...catalogues].map(([library_id, { name, uvId }]) => ({
      library_id,
      library_uv_id: uvId,
      library_name: name,
    })),
  }))

  routes.signedIn('GET', `${base}/library_root_catalog`, call => ({
    root_folders: catalogueOf(call).folders,
  }))

  routes.signedIn('GET', `${base}/all_problems_list`, call => {
    // Reads a comma-separated list of numbers. Splitting an empty string gives one empty item,
    // which Number would turn into 0, so empty items are dropped first and the list stays empty,
    // meaning no filter.
    const listed = (name: 'problem_type' | 'difficulty') =>
      call.text(name).split(',').filter(Boolean).map(Number)
    const types = listed('problem_type')
    const levels = listed('difficulty')
    const searched = call.text('content').toLowerCase()
    const folderId = call.number('folder_id')
    // All the filters must hold, and one that was left out lets everything pass, as does an empty
    // search text. A problem without a difficulty counts as level 1.
    return pageOf(
      call,
      ({ folderId: folder, content }) =>
        (folderId === undefined || folder === folderId) &&
        (types.length === 0 || types.includes(content.ProblemType)) &&
        (levels.length === 0 || levels.includes(content.difficulty ?? 1)) &&
        textOf(content.Body).includes(searched),
    )
  })

  // Folder id 0 marks a problem that lies in no folder.
  routes.signedIn('GET', `${base}/root_problems_list`, call => pageOf(call, ({ folderId }) => folderId === 0))

  routes.signedIn('GET', `${base}/upper_folder_catalog`, async call => {
    // Only the requested library's tree is searched, at any depth, so a folder of the other
    // library gets a 404.
    const known = catalogueOf(call).folders.flatMap(withInner)
    const folder = known.find(({ folder_id }) => folder_id === call.number('folder_id'))
    if (!folder) throw new ServiceError(404, '文件夹不存在')
    // Holds just the problems directly in the folder. Those of an inner folder need a call with
    // that folder's id.
    return { inside_problems_list: await pageOf(call, ({ folderId }) => folderId === folder.folder_id) }
  })

  // The journal keeps the call, which is all that is asked of it.
  routes.signedIn('POST', `${base}/record_library_use/`, () => {})
}
