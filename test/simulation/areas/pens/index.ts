import type { Area } from '../../story/area'
import { changes } from './changes'
import { marks, marksCount } from './marks'
import { teacher } from './teacher'
import { papersAreWhole, written } from './written'

/** Digital pens. The questions are those of the area `answers`. */
export const pens: Area = {
  actions: [...marks, ...written, ...teacher, ...changes],
  rules: [marksCount, papersAreWhole],
}
