import type { Area } from '../../story/area'
import { changes } from './changes'
import { commentsArrive, commenting } from './comments'
import { marks, marksCount } from './marks'
import { teacher } from './teacher'
import { papersAreWhole, written } from './written'

/** Digital pens. The questions are those of the area `answers`. */
export const pens: Area = {
  actions: [...marks, ...written, ...teacher, ...commenting, ...changes],
  rules: [marksCount, papersAreWhole, commentsArrive],
}
