/** The HTTP side of the program: its pages, the slides' pictures, and the calls by which tests drive it. */
import type { PipeMessage } from '@/shared/addin-frames'
import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, extname, join } from 'node:path'
import { json } from 'node:stream/consumers'
import { fileURLToPath } from 'node:url'
import { pictureFiles } from './assistant'
import type { Button, ButtonOptions, Program } from './state'

const pagesFolder = join(dirname(fileURLToPath(import.meta.url)), '../addin-pages')
const types: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' }

export interface Link {
  /** What the client has sent, oldest first. */
  received: PipeMessage[]
  /**
   * `never` lets links with different message types fit this interface. The caller has to cast.
   */
  send(...messages: never[]): unknown
}

type Calls = Record<string, (body: never) => unknown>

/** `calls` are those of the link alone. Returns the server's address. */
export async function serveCalls(addin: Program, link: Link, calls: Calls): Promise<string> {
  const reads: Record<string, () => unknown> = {
    '/state': () => addin.state,
    '/received': () => link.received,
  }
  // The two calls below come after the spread, so they win over link calls of the same name.
  const posts: Calls = {
    ...calls,
    '/press': ({ button, ...options }: { button: Button } & ButtonOptions) => addin.press(button, options),
    '/send': (body: { messages: never[] } | { op: never }) =>
      link.send(...('messages' in body ? body.messages : [body as never])),
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<unknown> {
    // Ends the response, so an answer can use it once.
    const send = (type: string, body: string | Buffer) =>
      response.writeHead(200, { 'Content-Type': `${type}; charset=utf-8` }).end(body)
    // The base is there only because `request.url` is a bare path, which `URL` doesn't parse
    // alone.
    const { pathname: path, searchParams: query } = new URL(request.url ?? '', 'http://host')
    // Web sites can't press buttons or read tokens: they can neither set this type nor use this host name.
    if (!/^(127\.0\.0\.1|localhost):/.test(request.headers.host ?? '')) throw new Error('wrong host')
    if (request.method === 'POST') {
      if (!request.headers['content-type']?.startsWith('application/json')) throw new Error('send JSON')
      if (!posts[path]) throw new Error('no such call')
      // The state is sent after the call has finished, so a test that awaits the response sees the
      // result of its press.
      await posts[path]((await json(request)) as never)
      return send('application/json', JSON.stringify(addin.state))
    }
    if (reads[path]) return send('application/json', JSON.stringify(reads[path]()))
    if (path === '/events') return streamState(addin, response)
    if (path === '/') return response.writeHead(302, { Location: '/edit/' }).end()

    // Slides count from 1 and steps from 0, so `/slides/2-0.svg` is the first step of the second
    // slide. On any other path both are undefined, the number becomes NaN, no picture is found and
    // the search goes on below.
    const [, slide, step] = /^\/slides\/(\d+)-(\d+)\.svg$/.exec(path) ?? []
    // A missing number, 0 or a text becomes undefined, which means the active presentation.
    const presentation = Number(query.get('presentation')) || undefined
    const picture = addin.pictures(presentation)[Number(slide) - 1]?.[Number(step)]
    if (picture) return send('image/svg+xml', picture)
    if (path === '/text-box-picture') {
      const picture = query.get('file') ?? ''
      // A file is read only if a text box on a slide names it, with exactly the same path.
      if (!addin.state.textBoxes.some(({ html }) => pictureFiles(html).includes(picture)))
        throw new Error('not on a slide')
      // The type is told from the content, not from the file's name. What isn't SVG is sent as
      // PNG.
      const content = await readFile(picture)
      return send(content.includes('<svg') ? 'image/svg+xml' : 'image/png', content)
    }
    // A folder stands for its index page: `/edit/` becomes `/edit/index.html`.
    const file = path.replace(/\/$/, '/index.html')
    // Allows one folder and one file name, and nothing deeper.
    if (!/^\/\w+\/[\w.-]+$/.test(file)) throw new Error('no such page')
    return send(types[extname(file)] ?? 'text/plain', await readFile(join(pagesFolder, file)))
  }

  const server = createServer((request, response) => {
    // Every failure above ends here, as a 400 with the error's message as its text.
    answer(request, response).catch((error: Error) => response.writeHead(400).end(error.message))
  })
  // Port 0 lets the system pick a free port, so the address can be read only once the server
  // listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

/**
 * Sends the whole state at once and again at each `change`. The response stays open, and the
 * listener goes when the browser closes it, or it would go on writing for a page that has left.
 */
function streamState(addin: Program, response: ServerResponse): void {
  const write = () => response.write(`data: ${JSON.stringify(addin.state)}\n\n`)
  response.writeHead(200, { 'Content-Type': 'text/event-stream' })
  response.on('close', () => addin.off('change', write))
  addin.on('change', write)
  write()
}
