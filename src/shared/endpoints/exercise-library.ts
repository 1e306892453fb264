import type { LibraryEntry } from '../records/exercise'
import type { Id } from '../records/id'

export interface ExerciseFolder {
  folder_id: Id
  name: string
  inside_folders?: ExerciseFolder[]
}

export interface ExerciseLibrary {
  library_id: Id
  library_uv_id?: Id
  library_name: string
}

export interface ExercisePage {
  problems_list: LibraryEntry[]
  total_count: number
  total_pages: number
}

interface PageRequest {
  library_id: Id
  uv_id?: Id
  /** From 1. */
  page: number
  size: number
}

export interface Endpoints {
  'GET /c27/online_courseware/problem_library/get_all_instance_library_list/': {
    reply: { library_list: ExerciseLibrary[] }
  }
  'GET /c27/online_courseware/problem_library/library_root_catalog': {
    request: { library_id: Id; uv_id?: Id; unfold: 1 }
    reply: { root_folders: ExerciseFolder[] }
  }
  /** All problems of a library, or those that fit. Types and levels are joined by commas. */
  'GET /c27/online_courseware/problem_library/all_problems_list': {
    request: PageRequest & { problem_type?: string; content?: string; difficulty?: string; folder_id?: Id }
    reply: ExercisePage
  }
  /** Those in no folder. */
  'GET /c27/online_courseware/problem_library/root_problems_list': {
    request: PageRequest
    reply: ExercisePage
  }
  'GET /c27/online_courseware/problem_library/upper_folder_catalog': {
    request: PageRequest & { folder_id: Id }
    reply: { inside_problems_list: ExercisePage }
  }
  /** 0: the library was opened; 2: a problem was inserted; 3: one of a bought collection was inserted. */
  'POST /c27/online_courseware/problem_library/record_library_use/': {
    request: { is_ppt: false; operate_type: 0 | 2 | 3 }
  }
}
