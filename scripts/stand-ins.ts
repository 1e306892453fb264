import { basename } from 'node:path'

/** The folders of the service and of each program in `stand-ins`. */
export const standIns = [
  'service',
  'stand-ins/addin',
  'stand-ins/clicker',
  'stand-ins/osascript',
  'stand-ins/pens',
]

/** Where they are built. Only those with `pages` have the second folder. */
export const standInOutputs = standIns.flatMap(folder => [
  `out/${basename(folder)}`,
  `out/${basename(folder)}-pages`,
])
