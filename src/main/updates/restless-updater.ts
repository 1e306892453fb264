import { strToU8, zipSync } from 'fflate'
import { switchProgram, unpackUpdate } from './program-folder'

// The test beside it starts this process and kills it: it never stops replacing the program.
const [, , resources = '', version = '0'] = process.argv
console.log('started')
for (let next = Number(version) + 1; ; next++) {
  const names = ['app/package.json', 'app/out/main.js', 'app/out/pages/a.js', 'app/out/pages/b.js']
  await unpackUpdate(resources, zipSync(Object.fromEntries(names.map(name => [name, strToU8(`${next}`)]))))
  switchProgram(resources)
}
