import { createServer, request as forward } from 'node:http'
import { WebSocket, WebSocketServer } from 'ws'

/**
 * Serves Chromium's DevTools port on another one. The shell's transparent windows start as targets of type
 * "app", which a connected Playwright ignores for good, so they are announced as pages here. The pages don't keep
 * what they have loaded for Playwright, which would count as the client's memory; so here a journey can't read the
 * body of a response. Returns a function that stops the proxy.
 */
export function proxyDevTools(port: number, chromiumPort: number): () => void {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 0 })
  // Chromium builds the socket addresses in its answers from the Host header, so they point to the proxy.
  const server = createServer((request, response) => {
    const { url: path, method, headers } = request
    const upstream = forward({ host: '127.0.0.1', port: chromiumPort, path, method, headers }, reply =>
      reply.pipe(response.writeHead(reply.statusCode ?? 502, reply.headers)),
    )
    request.pipe(upstream.on('error', () => response.destroy()))
  })

  server.on('upgrade', (request, stream, head) => {
    // Chromium judges Origin and Host, which keeps web pages out.
    const { origin, host = '' } = request.headers
    const options = { origin, headers: { host }, maxPayload: 0, perMessageDeflate: false }
    const upstream = new WebSocket(`ws://127.0.0.1:${chromiumPort}${request.url}`, options)
    stream.on('error', () => {}).on('close', () => upstream.terminate())
    upstream.on('error', () => stream.destroy())
    upstream.on('open', () =>
      sockets.handleUpgrade(request, stream, head, socket => {
        socket.on('error', () => {}).on('message', data => upstream.send(withoutBodies(String(data))))
        upstream.on('message', data => socket.send(asPage(String(data)))).on('close', () => socket.close())
      }),
    )
  })

  server.on('error', error => console.error(`DevTools port ${port}: ${error.message}`))
  server.listen(port, '127.0.0.1').unref()
  return () => server.close()
}

const asPage = (message: string): string =>
  message.startsWith('{"method":"Target.attachedToTarget"')
    ? message.replace('"type":"app"', '"type":"page"')
    : message

function withoutBodies(message: string): string {
  if (!message.includes('"method":"Network.enable"')) return message
  const params = { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }
  return JSON.stringify({ ...(JSON.parse(message) as object), params })
}
