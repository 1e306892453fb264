import type { Duplex } from 'node:stream'
import type { WebSocket } from 'ws'
import type { World } from '../../core/world'

/** What clients send to either speech service. */
export interface Command {
  header?: { name?: string; task_id?: string; appkey?: string }
  payload?: { text?: string; sample_rate?: number }
}

/** An empty command if it is malformed. */
export function readCommand(data: Buffer): Command {
  try {
    return (JSON.parse(data.toString()) as Command | null) ?? {}
  } catch {
    return {}
  }
}

export function sendEvent(socket: WebSocket, name: string, payload: object): void {
  socket.send(JSON.stringify({ header: { name, status: 20000000 }, payload }))
}

export function refuseUpgrade(connection: Duplex): void {
  connection.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n')
}

/** A reset ends the socket. */
export function closeWith({ discarded }: World, socket: WebSocket): void {
  const end = () => socket.terminate()
  discarded.addEventListener('abort', end)
  socket.on('error', end)
  socket.on('close', () => discarded.removeEventListener('abort', end))
}
