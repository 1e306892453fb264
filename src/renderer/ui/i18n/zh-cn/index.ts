/*
 * Gathers the Chinese texts into one dictionary whose property names are the namespaces of key
 * paths: `common.cancel` is looked up under `common`. The `Namespace` type is taken from these
 * names too.
 */
import addin from './addin'
import AI from './ai'
import board from './board'
import code from './code'
import common from './common'
import director from './director'
import error from './error'
import imgs from './imgs'
import index from './index-pages'
import live from './live'
import meeting from './meeting'
import network from './network'
import pens from './pens'
import problems from './problems'
import student from './student'
import teacher from './teacher'

export default {
  common,
  meeting,
  teacher,
  imgs,
  error,
  code,
  student,
  index,
  director,
  addin,
  live,
  AI,
  network,
  board,
  pens,
  problems,
}
