/** What the pages that the client embeds have in common. */
declare const $brige: { ipcRenderer: { sendToHost(channel: string, message: unknown): void } }

/** These pages work only inside the client, which provides the bridge script. */
export const tellClient = (message: object) =>
  $brige.ipcRenderer.sendToHost('desktop', JSON.stringify(message))

export function onClientMessage<Message>(listener: (message: Message) => void): void {
  addEventListener('message', ({ source, data }: MessageEvent<{ from?: string } | null>) => {
    if (source === parent && data?.from === 'desktop') listener(data as Message)
  })
}

/** Resolved at the start, because a page may change its own address. */
const base = new URL('..', location.href).href.replace(/\/$/, '')

const timeout = 15_000

/** Calls the service, with POST if there is a body. Rejects with the service's message if it refuses. */
export async function call<Data>(path: string, body?: object, bearer?: string): Promise<Data> {
  const abort = new AbortController()
  setTimeout(() => abort.abort(), timeout)
  const response = await fetch(base + path, {
    signal: abort.signal,
    method: body ? 'POST' : 'GET',
    headers: { 'Content-Type': 'application/json', ...(bearer && { Authorization: `Bearer ${bearer}` }) },
    body: body && JSON.stringify(body),
  })
  const { code, msg, data } = (await response.json()) as { code: number; msg: string; data: Data }
  if (code !== 0) throw new Error(msg)
  return data
}
