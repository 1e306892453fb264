/*
 * Reads texts aloud over a WebSocket while they are still coming. `issueToken` stores a token in
 * its world, `acceptSynthesis` finds the world again by that token, and `synthesize` then serves
 * the connection. Commands go start, run any number of times, stop; the texts pass one by one
 * through a single `Voice`, whose MP3 frames go straight to the socket.
 */
import { randomBytes } from 'node:crypto'
import { WebSocketServer, type WebSocket } from 'ws'
import { addressOf } from '../../core/address'
import type { AcceptSocket } from '../../core/area'
import { perWorld } from '../../core/state'
import type { World } from '../../core/world'
import { closeWith, readCommand, refuseUpgrade, sendEvent } from './messages'
import { Voice } from './voice'

/** Who may have texts read, and what was read. */
export const synthesisOf = perWorld(() => ({
  appkey: randomBytes(8).toString('hex'),
  tokens: new Set<string>(),
  sockets: new Set<WebSocket>(),
  /** One for each synthesis, in the pieces in which it came. */
  texts: [] as string[][],
}))

export function issueToken(world: World) {
  const { appkey, tokens } = synthesisOf(world)
  const token = randomBytes(16).toString('hex')
  tokens.add(token)
  return { taskId: randomBytes(16).toString('hex'), token, appkey }
}

const server = new WebSocketServer({ noServer: true, maxPayload: 1 << 20 })

/** The address must have a token that was issued. */
export const acceptSynthesis: AcceptSocket = (service, request, connection, head) => {
  const token = addressOf(request).query.get('token') ?? ''
  const edition = [...service.editions.values()].find(({ world }) => synthesisOf(world).tokens.has(token))
  if (!edition) return refuseUpgrade(connection)
  server.handleUpgrade(request, connection, head, socket => {
    closeWith(edition.world, socket)
    synthesize(edition.world, socket)
  })
}

/** When each character is read: within a piece they take equally long. */
function subtitles(text: string, firstIndex: number, { begin, end }: { begin: number; end: number }) {
  // A run of Latin letters or digits is one word, any other character is a word of its own. Spaces
  // and punctuation are left out but keep their share of the time: "学习 AI。" read from 0 to 1200 ms
  // gives words at 0, 200 and 600.
  const words = [...text.matchAll(/[A-Za-z\d]+|[^\s\p{P}]/gu)]
  return words.map(({ 0: word, index }) => ({
    text: word,
    begin_index: firstIndex + index,
    begin_time: Math.round(begin + ((end - begin) * index) / text.length),
  }))
}

function synthesize(world: World, socket: WebSocket): void {
  const { appkey, sockets, texts } = synthesisOf(world)
  const send = (name: string, payload: object = {}) => sendEvent(socket, name, payload)
  const pieces: string[] = []
  let voice: Voice | undefined
  let index = 0
  // The tail of a queue. Each text waits for the one before, which keeps the sound, `index` and
  // the times in order however fast the commands come.
  let reading = Promise.resolve()

  async function read(text: string): Promise<void> {
    if (socket.readyState !== socket.OPEN) return
    pieces.push(text)
    const time = await voice!.read(text)
    send('SentenceSynthesis', { subtitles: subtitles(text, index, time) })
    index += text.length
  }

  function start(sampleRate = 16000): void {
    // The array itself is stored, so pieces read later appear in `texts` too.
    texts.push(pieces)
    voice = new Voice(sampleRate)
    voice.mp3.on('data', (frames: Buffer) => socket.send(frames))
    // The MP3 ends after its last frame, so completion is announced behind all the sound.
    voice.mp3.on('end', () => {
      send('SynthesisCompleted')
      socket.close(1000)
    })
    send('SynthesisStarted')
  }

  sockets.add(socket)
  socket.on('message', (data: Buffer) => {
    const { header, payload } = readCommand(data)
    if (header?.appkey !== appkey) return socket.close(1008, 'unknown app')
    if (header.name === 'StartSynthesis' && !voice) start(payload?.sample_rate)
    if (!voice) return
    if (header.name === 'RunSynthesis') {
      const text = String(payload?.text ?? '')
      // The catch keeps the queue going: a text that fails does not hold back later ones or the
      // stop.
      reading = reading.then(() => read(text)).catch(error => console.error('A text cannot be read:', error))
    }
    // Queued as well, so that the encoder's input is not ended before the earlier texts are
    // written.
    if (header.name === 'StopSynthesis') reading = reading.then(() => voice!.finish())
  })
  socket.on('close', () => {
    sockets.delete(socket)
    voice?.discard()
  })
}
