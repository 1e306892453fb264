import { foreignPicture } from '@/renderer/common/foreign-picture'
import type { RollcallStudent } from '@/shared/records/member'

/**
 * For students who are shown too briefly for their pictures to load: an element that changes its address drops the
 * request, and would ask again each time. Here every picture is asked for once, and shows when it has arrived.
 */
export function passingFaces() {
  const pictures = new Map<string, HTMLImageElement>()

  return function faceOf(student?: RollcallStudent): RollcallStudent | undefined {
    const address = student?.avatar
    if (!address) return student
    const picture = pictures.get(address) ?? new Image()
    if (!pictures.has(address)) picture.src = foreignPicture(address, 'avatar')
    pictures.set(address, picture)
    return picture.complete ? student : { ...student, avatar: '' }
  }
}
