import { perLesson } from '../../core/state'
import type { Behaviour } from '../simulated-class/student'

const classOf = perLesson(() => ({ size: 0 }))

/** The student joins the lesson's meeting. The first twelve switch on the camera, the first two the microphone. */
export const joiningMeeting: Behaviour = student => {
  const place = classOf(student.lesson).size++
  const post = (path: string, body: object) => student.phone.post(`/api/v3/lesson/meeting/${path}`, body)
  const join = () => post('join', { video: place < 12, audio: place < 2 })

  student.on('hello', ({ interactive }) => interactive && join())
  student.on('startinteractive', () => student.after([500, 3000], join))
  student.on('openaudio', () => student.after([500, 1500], () => post('device', { audio: true })))
  student.on('bandevice', ({ type, value }) => {
    if (type !== 'fs' || !value) return undefined
    return post('device', { audio: false, ...(value % 2 === 0 && { video: false }) })
  })
}
