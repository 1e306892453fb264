/** Plays the pen SDK inside the client's main process. While it runs, it takes commands on a loopback port. */
import type { PenReport } from '@/shared/records/pens'
import { createServer } from 'node:http'
import { json } from 'node:stream/consumers'
import { createPens, type Command, type CommandName } from './pens'

type Callback = (report: PenReport) => void

let onInfo: Callback | undefined
let onAction: Callback | undefined
let isRunning = false

/**
 * The callback is looked up at each report, so it may be set or replaced later. Reports made while
 * the pens are stopped are dropped.
 */
const { commands, connected } = createPens(report => isRunning && onAction?.(report))

const server = createServer((request, response) => {
  const name = request.url!.slice(1) as CommandName
  if (!isRunning) return void response.writeHead(503).end('The client has not started the pens.\n')
  // Looks at own properties only, so that an inherited name such as `toString` is not taken for a
  // command.
  if (!Object.hasOwn(commands, name)) return void response.writeHead(404).end()
  // The answer waits for the command's last report; a failure, also of parsing the body, gives a
  // 400.
  json(request)
    .then(command => commands[name](command as Command))
    .then(
      () => response.end(),
      error => response.writeHead(400).end(String(error)),
    )
})
server.on('error', error => console.error('The simulated pens take no commands:', error))
// `unref` keeps this server from holding the process open.
server.listen(Number(process.env['SIMULATED_PENS_PORT'] ?? 7421), '127.0.0.1').unref()

export const setPenInfoCB = (callback: Callback) => void (onInfo = callback)
export const setPenActionCB = (callback: Callback) => void (onAction = callback)
export const destoryDigitalPenAP = () => void (isRunning = false)

/**
 * Announces the pens that are already connected, so `setPenInfoCB` has to come first. `connected`
 * outlasts a stop.
 */
export function intDigitalPen(): number {
  isRunning = true
  for (const penSerial of connected) onInfo?.({ event: 'getPen', penSerial })
  return 0
}
