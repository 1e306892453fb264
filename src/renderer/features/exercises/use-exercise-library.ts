/*
 * Keeps the state of the exercise library: its folder tree, the teacher's place and search, and
 * one page of exercises. `init` has to come first, as it reads the libraries and restores or
 * resets the place before asking for exercises. Afterwards a choice of folder or a changed search
 * updates the place, in the local ref and the store alike, and returns to page 1. Every load goes
 * through `getProblemList`, which ignores answers that have been overtaken.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { untilAnswered, whileWanted } from '@/renderer/common/until-answered'
import type { ExercisePage } from '@/shared/endpoints/exercise-library'
import type { LibraryEntry } from '@/shared/records/exercise'
import { sameId, type Id } from '@/shared/records/id'
import { useStore, type State } from '@/store'
import { getCurrentScope, ref } from 'vue'
import { getFolderList, nodeKey, recursiveData, type LibraryFolderNode } from './folder-tree'

/** Where the teacher is in the library, and the search. */
export type ExerciseLib = State['exerciseLib']
export type Conditions = Pick<ExerciseLib, 'content' | 'problem_type' | 'difficulty'>

const pageSize = 20
const pageKey = 'exerciseLibCurPage'

export function useExerciseLibrary() {
  const { state, dispatch } = useStore()
  // Taken during setup, because no scope is current any more when the folders are loaded after an
  // await.
  const page = getCurrentScope()

  const loaded = ref(false)
  const errorMessage = ref(false)
  /** The libraries, or later the page of exercises, could not be read. */
  const hasFailed = ref(false)
  const problemLoaded = ref(false)
  const folderList = ref<LibraryFolderNode[]>([])
  const problemList = ref<LibraryEntry[]>([])
  const problemCount = ref(0)
  const totalPages = ref(0)
  const curPage = ref(1)
  const exerciseLib = ref<ExerciseLib>({ ...state.exerciseLib })

  function setStoreExerciseLib(changes: Partial<ExerciseLib>): void {
    exerciseLib.value = { ...exerciseLib.value, ...changes }
    dispatch('setExerciseLib', exerciseLib.value)
  }

  async function init(): Promise<void> {
    hasFailed.value = false
    const reply = await callService('GET', API.exerciseLib.get_all_instance_library_list)
    if (!reply.ok) return void (hasFailed.value = true)
    const libraries = reply.data?.library_list ?? []
    const [first] = libraries
    // Without a library `loaded` stays false, and `errorMessage` alone tells the outcome.
    if (!first) return void (errorMessage.value = true)
    folderList.value = getFolderList(libraries)
    // Inside the ref, because the catalogues are added as they arrive.
    for (const library of folderList.value) void loadFolders(library)

    // The first library's id tells whether the stored place belongs to this teacher. If so,
    // folder, search and page are kept; a missing or unreadable page number becomes 1.
    if (sameId(exerciseLib.value.my_personal_library_id, first.library_id)) {
      curPage.value = Number(localStorage.getItem(pageKey)) || 1
    } else {
      // Another account, or the first time.
      localStorage.removeItem(pageKey)
      setStoreExerciseLib({
        my_personal_library_id: first.library_id,
        library_id: first.library_id,
        uv_id: first.library_uv_id ?? 0,
        ...{ curFolderId: -1, curFolderName: folderList.value[0]!.inside_folders[0]!.name },
        ...{ content: '', problem_type: [], difficulty: [] },
        expandList: [nodeKey(folderList.value[0]!)],
      })
    }
    await getProblemList()
    loaded.value = true
  }

  async function loadFolders(library: LibraryFolderNode): Promise<void> {
    const { library_id, uv_id } = library
    const query = { library_id, unfold: 1 as const, uv_id: uv_id || undefined }
    const { data } = await untilAnswered(
      () => callService('GET', API.exerciseLib.library_root_catalog, query),
      whileWanted(() => page?.active),
    )
    // Appended after the two fixed folders, which must keep their positions: the first of them is
    // what choosing a library opens.
    library.inside_folders.push(...recursiveData(library, data?.root_folders ?? []))
  }

  // Number of the latest request. If folder B is chosen while A is loading, A holds 1 and the
  // counter 2, so A's answer is dropped even if it comes last.
  let requests = 0

  async function getProblemList(): Promise<void> {
    const request = ++requests
    problemLoaded.value = hasFailed.value = false
    const page = await fetchPage(exerciseLib.value, curPage.value)
    // The teacher has asked for something else meanwhile.
    if (request !== requests) return
    problemLoaded.value = true
    if (!page) return void (hasFailed.value = true)
    problemList.value = page.problems_list ?? []
    problemCount.value = page.total_count ?? 0
    totalPages.value = page.total_pages ?? 0
    // The stored page can lie beyond the end, for example page 7 when only 3 are left. Page 1 is
    // loaded instead, and the empty page's number is not stored.
    if (problemList.value.length === 0 && curPage.value > 1) return goToPage(1)
    localStorage.setItem(pageKey, String(curPage.value))
  }

  async function goToPage(page: number): Promise<void> {
    // Page 1 is allowed even when there are 0 pages in total, which the fallback from an empty
    // page relies on.
    if (page === curPage.value || page < 1 || (page > 1 && page > totalPages.value)) return
    curPage.value = page
    await getProblemList()
  }

  function showFirstPage(changes: Partial<ExerciseLib>): void {
    setStoreExerciseLib(changes)
    // Set directly, because `goToPage(1)` would load nothing when page 1 is already current,
    // though the folder or search has changed.
    curPage.value = 1
    void getProblemList()
  }

  function toggleFolder(node: LibraryFolderNode): void {
    const key = nodeKey(node)
    const { expandList } = exerciseLib.value
    const isOpen = expandList.includes(key)
    setStoreExerciseLib({
      expandList: isOpen ? expandList.filter(other => other !== key) : [...expandList, key],
    })
  }

  function chooseFolder(node: LibraryFolderNode): void {
    // Choosing a library opens or closes it and also selects its first inner folder, the one with
    // all exercises.
    if (node.type === 'library') toggleFolder(node)
    const { library_id, uv_id, folder_id, name } = node.type === 'library' ? node.inside_folders[0]! : node
    const { library_id: lastLibrary, curFolderId } = exerciseLib.value
    // The folder shown already is not loaded again.
    if (sameId(library_id, lastLibrary) && sameId(folder_id, curFolderId)) return
    showFirstPage({ library_id, uv_id, curFolderId: folder_id, curFolderName: name })
  }

  function search(conditions: Partial<Conditions>): void {
    const changed = { ...exerciseLib.value, ...conditions }
    // Compares by content, since the arrays may be new ones with the same values. Their order
    // counts: [1, 2] and [2, 1] differ and cause a new load.
    if (JSON.stringify(changed) !== JSON.stringify(exerciseLib.value)) showFirstPage(conditions)
  }

  return {
    ...{
      loaded,
      errorMessage,
      hasFailed,
      problemLoaded,
      folderList,
      problemList,
      problemCount,
      totalPages,
      curPage,
    },
    ...{ exerciseLib, init, getProblemList, goToPage, toggleFolder, chooseFolder, search },
  }
}

/** Returns undefined if the request fails. */
async function fetchPage(place: ExerciseLib, page: number): Promise<ExercisePage | undefined> {
  const { library_id, uv_id, curFolderId, content, problem_type, difficulty } = place
  // A `uv_id` of 0 means the library came without one, so it is not sent.
  const wanted = { library_id, uv_id: uv_id || undefined, page, size: pageSize }
  const isIn = (folder: Id) => sameId(curFolderId, folder)
  // With any condition set, one endpoint serves all folders. Folder -1 is sent as no folder, while
  // 0 is sent as it is. Without conditions, -1, 0 and a real folder each have an endpoint of their
  // own.
  if (content || problem_type.length > 0 || difficulty.length > 0) {
    const conditions = {
      problem_type: problem_type.join(','),
      content,
      difficulty: difficulty.join(','),
      folder_id: isIn(-1) ? undefined : curFolderId,
    }
    const { data } = await callService('GET', API.exerciseLib.all_problem_list, { ...wanted, ...conditions })
    return data
  }
  if (isIn(-1)) return (await callService('GET', API.exerciseLib.all_problem_list, wanted)).data
  if (isIn(0)) return (await callService('GET', API.exerciseLib.root_problems_list, wanted)).data
  const { data } = await callService('GET', API.exerciseLib.upper_folder_catalog, {
    ...wanted,
    folder_id: curFolderId,
  })
  // This endpoint nests the page inside its answer. If it is absent, the caller treats that as a
  // failure.
  return data?.inside_problems_list
}
