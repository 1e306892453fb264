import { createMasterStore } from '../master'

// Writes in an endless loop. The test beside it starts this process and kills it.
const store = createMasterStore({ file: process.argv[2] })
let count = Number(store.state.normalSet.speakerVolume)
console.log(count)

if (!count) store.dispatch('setNormalSet', { video: 'a long device name '.repeat(20_000) })
setInterval(() => {
  count++
  store.dispatch('setNormalSet', { speakerVolume: count, microphoneVolume: count })
  if (count % 2) store.flush()
})
