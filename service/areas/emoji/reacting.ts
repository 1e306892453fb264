import type { Behaviour } from '../simulated-class/student'

/** Most of a class understands. */
const moods = [2, 2, 2, 2, 2, 5, 5, 5, 4, 0, 0, 1, 3]

/** Sometimes reacts to a new slide. */
export const reacting: Behaviour = student => {
  let cancel = () => {}
  function consider(): void {
    cancel()
    if (!student.dice.chance(0.2)) return
    const emoji = student.dice.pick(moods)
    cancel = student.after([1500, 9000], () => student.phone.post('/phone/calls/emoji', { emoji }))
  }
  student.on('showpresentation', consider)
  student.on('slidenav', consider)
}
