/*
 * Takes in a task's sound over a WebSocket and sends out recognised sentences. The credential in
 * the address leads to the task, whose `Speaker` supplies the sentences; the sound is only kept
 * and serves as the clock. Task, sound and speaker outlive a connection, so a client may reconnect
 * and go on.
 */
import { WebSocketServer, type WebSocket } from 'ws'
import { addressOf } from '../../core/address'
import type { AcceptSocket } from '../../core/area'
import { closeWith, readCommand, refuseUpgrade, sendEvent } from './messages'
import { bytesPerSecond } from './received-sound'
import type { Listener } from './speaker'
import { speechTasksIn, type Task } from './tasks'

const server = new WebSocketServer({ noServer: true, maxPayload: 1 << 20 })

/** The address must have the credential of a running task. */
export const acceptTranscription: AcceptSocket = (service, request, connection, head) => {
  const credential = addressOf(request).query.get('mc')
  for (const { world } of service.editions.values()) {
    const task = speechTasksIn(world).find(known => known.credential === credential && !known.stoppedAt)
    if (!task) continue
    return server.handleUpgrade(request, connection, head, socket => {
      closeWith(world, socket)
      transcribe(task, socket)
    })
  }
  refuseUpgrade(connection)
}

function transcribe(task: Task, socket: WebSocket): void {
  const { speaker, sound, sockets, transcriptionId } = task
  const send = (name: string, payload: object = {}) => sendEvent(socket, name, payload)
  // The place in the received sound, not the time of day: 3,200 bytes of 32,000 a second give 100
  // ms. It runs on over reconnects.
  const time = () => Math.round((sound.bytes / bytesPerSecond) * 1000)
  let begunAt = 0
  let isRunning = false

  const listener: Listener = {
    begin(index) {
      begunAt = time()
      send('SentenceBegin', { index, time: begunAt })
    },
    change: (index, result) => send('TranscriptionResultChanged', { index, time: time(), result }),
    end: (index, result) => send('SentenceEnd', { index, time: time(), begin_time: begunAt, result }),
  }

  function obey(name: string | undefined): void {
    if (name === 'StartTranscription' && !isRunning) {
      isRunning = true
      send('TranscriptionStarted')
      // The speaker may begin a sentence within this call, so `TranscriptionStarted` has to be
      // sent before.
      speaker.start(listener)
    }
    if (name === 'StopTranscription' && isRunning) {
      isRunning = false
      // This may still send the `SentenceEnd` of a half-said sentence, so it comes before the
      // completion and the close.
      speaker.stop()
      send('TranscriptionCompleted')
      socket.close(1000)
    }
  }

  sockets.add(socket)
  socket.on('message', (data: Buffer, isBinary) => {
    if (isBinary && isRunning) sound.add(data)
    if (isBinary) return
    const { header } = readCommand(data)
    if (header?.task_id === transcriptionId) obey(header.name)
    else socket.close(1008, 'unknown task')
  })
  socket.on('close', () => {
    sockets.delete(socket)
    // Names its own listener, so the late close of an old connection does not silence a newer one.
    speaker.lose(listener)
  })
}
