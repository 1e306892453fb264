import type { DirectorProgram } from '@/shared/records/director'
import { useStore } from '@/store'
import { closeCardForm } from './use-card-form'

type Link = Pick<DirectorProgram, 'classroomId' | 'classroomName' | 'courseId' | 'courseName'>

export const noClassroom: Link = { classroomId: 0, classroomName: '', courseId: 0, courseName: '' }

/** Stores a link that the service has accepted, unless another scheme has been opened meanwhile. */
export function storeLink(liveCasterId: number, link: Link): void {
  const { state, dispatch } = useStore()
  const program = state.director.program as DirectorProgram | null
  if (program?.liveCasterId !== liveCasterId) return
  // These belong to the previous classroom.
  dispatch('director/setMembers', [])
  dispatch('director/setPreviewUser', null)
  closeCardForm()
  dispatch('director/setProgram', { ...program, ...link })
}
