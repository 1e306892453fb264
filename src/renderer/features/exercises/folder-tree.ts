import { i18n } from '@/renderer/ui/i18n'
import type { ExerciseFolder, ExerciseLibrary } from '@/shared/endpoints/exercise-library'
import type { Id } from '@/shared/records/id'

export interface LibraryFolderNode {
  type?: 'library'
  /** 0 for a library. */
  level: number
  library_id: Id
  uv_id: Id
  /** The library's id, and -2 for a library. */
  folder_pid: Id
  /** The library's id for itself; -1 for all its problems, 0 for those in no folder. */
  folder_id: Id
  name: string
  inside_folders: LibraryFolderNode[]
}

export const nodeKey = ({
  library_id,
  folder_id,
}: Pick<LibraryFolderNode, 'library_id' | 'folder_id'>): string => `${library_id}_${folder_id}`

/** A node for each library, with the two folders that all have. */
export const getFolderList = (libraries: ExerciseLibrary[]): LibraryFolderNode[] =>
  libraries.map(({ library_id, library_uv_id = 0, library_name }) => {
    const library: LibraryFolderNode = {
      ...{ type: 'library', level: 0, library_id, uv_id: library_uv_id },
      ...{ folder_pid: -2, folder_id: library_id, name: library_name, inside_folders: [] },
    }
    const fixed = [
      { folder_id: -1, name: i18n.t('addin.allExercise') },
      { folder_id: 0, name: i18n.t('addin.unclassifiedExercise') },
    ]
    return { ...library, inside_folders: recursiveData(library, fixed) }
  })

/** The service's folders as nodes below `parent`. */
export const recursiveData = (parent: LibraryFolderNode, folders: ExerciseFolder[]): LibraryFolderNode[] =>
  folders.map(({ folder_id, name, inside_folders = [] }) => {
    const { library_id, uv_id, level } = parent
    const node = { library_id, uv_id, level: level + 1, folder_pid: parent.folder_id, folder_id, name }
    return { ...node, inside_folders: recursiveData({ ...node, inside_folders: [] }, inside_folders) }
  })
