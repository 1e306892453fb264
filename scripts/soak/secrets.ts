import { execFile } from 'node:child_process'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { isFromClient, type ServiceLog } from './service-log'
import type { Stage } from './stage'

const run = promisify(execFile)

const names = /token|secret|password|cookie|authorization|credential|sig$|pushurl|set-auth|accesskey|rtmp/i
const isSecret = (value: string) => value.length >= 16 && !/\s/.test(value)

/** Collects the credentials that the service has given to the clients, by where they were found. */
export function collectSecrets(log: ServiceLog): Map<string, string> {
  const secrets = new Map<string, string>()

  function collect(value: unknown, name: string, place: string): void {
    if (typeof value === 'string') {
      if (names.test(name) && isSecret(value)) secrets.set(value, `${name} of ${place}`)
    } else if (typeof value === 'object' && value !== null) {
      for (const [key, inner] of Object.entries(value))
        collect(inner, Array.isArray(value) ? name : key, place)
    }
  }
  log.on(entry => {
    if (!isFromClient(entry)) return
    const cookies = [entry.headers['cookie'], entry.replyHeaders?.['set-cookie']].flat().join('; ')
    for (const [, name = '', value = ''] of cookies.matchAll(/([\w-]+)=([^;\s]+)/g))
      if (isSecret(value)) secrets.set(value, `cookie ${name}`)
    const bearer = String(entry.headers['authorization'] ?? '').replace(/^Bearer /, '')
    if (isSecret(bearer)) secrets.set(bearer, 'bearer')
    collect({ ...entry.replyHeaders, 'set-cookie': undefined }, '', entry.path)
    collect(entry.reply, '', entry.path)
  })
  return secrets
}

/** The text as it stands in a file, in an address, and inside of longer base64 at each of its three offsets. */
function written(secret: string): string[] {
  const inBase64 = [0, 1, 2].map(offset => {
    const text = Buffer.from(' '.repeat(offset) + secret).toString('base64')
    // The first and last characters depend on the neighbours.
    return text.slice(offset && offset + 1, -4)
  })
  return [...new Set([secret, encodeURIComponent(secret), ...inBase64])]
}

/** Searches every file below the folders. Returns which kinds of secrets are in which file. */
async function findSecrets(
  secrets: Map<string, string>,
  folders: string[],
  scratch: string,
): Promise<string[]> {
  const kinds = new Map([...secrets].flatMap(([secret, kind]) => written(secret).map(text => [text, kind])))
  const patterns = join(scratch, 'patterns.txt')
  await writeFile(patterns, [...kinds.keys()].join('\n'))
  // grep finds thousands of texts in one pass; it exits with 1 if there is none.
  const { stdout } = await run('grep', ['-raoF', '--null', '-f', patterns, ...folders], {
    maxBuffer: 1 << 28,
    env: { ...process.env, LC_ALL: 'C' },
  }).catch((error: { code: number; stdout: string }) => {
    if (error.code === 1) return { stdout: '' }
    throw new Error(`grep failed with ${error.code}`)
  })
  const found = stdout.split('\n').filter(Boolean)
  return [
    ...new Set(
      found.map(line => line.split('\0')).map(([file = '', text = '']) => `${file}: ${kinds.get(text)}`),
    ),
  ]
}

/** In the logs and all other files of both clients. */
export async function checkSecrets(
  { rig, teacher, student, results }: Stage,
  secrets: Map<string, string>,
): Promise<void> {
  const check = 'No log or stored file holds a token, cookie, push address or key'
  results.expect(check, `${secrets.size} of them searched`)
  for (const found of await findSecrets(secrets, [teacher.profile, student.profile], await rig.folder()))
    results.problem(check, found)
}
