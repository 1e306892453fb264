import { badRequest } from '../../core/errors'
import { Raw, type Call, type Router } from '../../core/router'
import { chosenLesson } from '../simulated-class/routes'
import { synthesisOf } from './synthesis'
import { speechTasksIn, speechTasksOf, type Task } from './tasks'

function runningTask(call: Call): Task {
  const task = speechTasksOf(chosenLesson(call)).findLast(({ stoppedAt }) => !stoppedAt)
  if (!task) throw badRequest('the lecture companion does not listen to this lesson')
  return task
}

export function speechConsoleRoutes(routes: Router): void {
  routes.open('GET', '/_control/speech', ({ world }) => ({
    tasks: speechTasksIn(world).map(({ lesson, taskId, stoppedAt, sockets, sound, sentences }) => ({
      lessonId: lesson.id,
      taskId,
      isStopped: stoppedAt !== undefined,
      sockets: sockets.size,
      bytes: sound.bytes,
      sentences: Object.fromEntries(sentences),
    })),
    readAloud: synthesisOf(world).texts,
  }))

  /** The newest sound of the running task. */
  routes.open(
    'GET',
    '/_control/speech/received.pcm',
    call => new Raw(runningTask(call).sound.latest, 'application/octet-stream'),
  )

  routes.open('POST', '/_control/speech/say', call =>
    runningTask(call).speaker.say(call.text('text'), call.number('pace')),
  )

  routes.open('POST', '/_control/speech/cut', ({ world, text }) => {
    const service = text('service')
    const transcriptions = speechTasksIn(world).flatMap(({ sockets }) => [...sockets])
    if (service !== 'synthesis') transcriptions.forEach(socket => socket.terminate())
    if (service !== 'transcription') synthesisOf(world).sockets.forEach(socket => socket.terminate())
  })
}
