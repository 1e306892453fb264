/*
 * Sends the main process's requests under the same command-line switches as the pages. The agent's
 * connector first maps the requested address through the resolver rules, then opens the
 * connection, and hands it to undici only after a TLS certificate has been accepted. The switches
 * are read for each new connection.
 */
import { TLSSocket } from 'node:tls'
import { createHash, X509Certificate } from 'node:crypto'
import { Agent, buildConnector, fetch, type RequestInfo, type RequestInit, type Response } from 'undici'
import { app } from './app'

/** `--host-resolver-rules`, as the pages' requests follow them: "MAP *.example.com 127.0.0.1:8443". */
export function resolveHost(rules: string, host: string, port: string): { host: string; port: string } {
  const fits = (pattern: string) => {
    const [name = '', only] = pattern.split(':')
    const expression = name.replace(/[.+?^${}()|[\]\\]/g, '\\$&').replaceAll('*', '.*')
    return new RegExp(`^${expression}$`, 'i').test(host) && (only === undefined || only === port)
  }
  for (const rule of rules.split(',')) {
    const [verb, pattern = '', replacement = ''] = rule.trim().split(/\s+/)
    if (!fits(pattern)) continue
    // Ends the search, so the host keeps its own address whatever later rules say.
    if (verb?.toUpperCase() === 'EXCLUDE') break
    const [newHost = host, newPort = port] = replacement.split(':')
    return { host: newHost, port: newPort }
  }
  return { host, port }
}

/** Trusts the certificates listed in `--ignore-certificate-errors-spki-list`, as pages do. */
function isTrusted(socket: TLSSocket): boolean {
  if (socket.authorized) return true
  const certificate = new X509Certificate(socket.getPeerCertificate(true).raw)
  // The switch lists base64 SHA-256 digests of the DER-encoded public key, not of the whole
  // certificate.
  const key = certificate.publicKey.export({ type: 'spki', format: 'der' })
  const trusted = app.commandLine.getSwitchValue('ignore-certificate-errors-spki-list').split(',')
  return trusted.includes(createHash('sha256').update(key).digest('base64'))
}

// A resumed TLS session has no certificate to check.
const connect = buildConnector({ rejectUnauthorized: false, maxCachedSessions: 0 })

const agent = new Agent({
  connect(options, done) {
    const usualPort = options.protocol === 'https:' ? '443' : '80'
    const rules = app.commandLine.getSwitchValue('host-resolver-rules')
    const { host, port } = resolveHost(rules, options.hostname, options.port || usualPort)
    // The name stays the requested one even when a rule redirects the connection, so the server is
    // asked for, and checked against, the host in the URL.
    const servername = options.servername ?? options.hostname
    connect({ ...options, hostname: host, port, servername }, (...result) => {
      const [, socket] = result
      // Failed connections, which have no socket, and plain HTTP pass straight through.
      if (!(socket instanceof TLSSocket) || isTrusted(socket)) return done(...result)
      socket.destroy()
      done(socket.authorizationError ?? new Error('The certificate is not trusted'), null)
    })
  },
})

export function fetchAsPages(input: RequestInfo, init?: RequestInit): Promise<Response> {
  // `dispatcher` comes last so that one in `init` cannot replace the agent.
  return fetch(input, { ...init, dispatcher: agent })
}
