import type { Area } from '../../core/area'
import { classroomByCode } from '../classrooms/seed'
import { personNamed } from '../people/seed'
import { schemeRoutes, slideRoutes } from './routes'
import { addProgram, findTemplate } from './schemes'

export const directorSchemes: Area = {
  routes(routes) {
    schemeRoutes(routes)
    slideRoutes(routes)
  },

  // 林晓燕 teaches that classroom too, so she sees a scheme that she may not delete.
  seed(world) {
    const source = { ...findTemplate(4), title: '线性代数课程论文答辩' }
    addProgram(world, personNamed(world, '陈志远'), source).classroomId = classroomByCode(world, 'XXDS01').id
  },
}
