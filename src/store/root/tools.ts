import type { LaserToolTypes } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import { setters } from '../setters'

export interface ToolsState {
  /** The pointer tools over the screen: overlay shown, tool chosen, tool in use. */
  laster: { visible: boolean; activeTool: LaserToolTypes; enable: boolean }
  visibleScreenshot: boolean
  /** Where the teacher is in the exercise library, and how it is filtered. */
  exerciseLib: {
    my_personal_library_id: Id
    library_id: Id
    uv_id: Id
    /** -1 for all folders. */
    curFolderId: Id
    curFolderName: string
    /** Search text. */
    content: string
    problem_type: number[]
    difficulty: number[]
    /** Folders unfolded in the tree. */
    expandList: Id[]
  }
}

export const toolsState = (): ToolsState => ({
  laster: { visible: false, activeTool: 'spotlight', enable: false },
  visibleScreenshot: false,
  exerciseLib: {
    my_personal_library_id: 0,
    library_id: 0,
    uv_id: 0,
    curFolderId: -1,
    curFolderName: '全部习题',
    content: '',
    problem_type: [],
    difficulty: [],
    expandList: [],
  },
})

export const toolsMutations = {
  ...setters<ToolsState>()({
    setVisibleScreenshot: 'visibleScreenshot',
    setExerciseLib: 'exerciseLib',
  }),
  setLaster(state: ToolsState, changes?: Partial<ToolsState['laster']> | null) {
    Object.assign(state.laster, changes)
  },
}
