/** Tells whether another program's window is minimised, by its native handle. */
type Query = (handle: number) => Promise<boolean>

/**
 * The promise is kept, not its result, so calls that overlap while loading share one library or
 * one X connection.
 */
let query: Promise<Query> | undefined

export const isPPTMinimized: Query = async handle => (await (query ??= load()))(handle)

const load = () => (process.platform === 'win32' ? loadForWindows() : loadForX11())

async function loadForWindows(): Promise<Query> {
  const { default: koffi } = await import('koffi')
  const isIconic = koffi.load('user32.dll').func('int __stdcall IsIconic(intptr_t window)')
  return async handle => isIconic(handle) !== 0
}

/** The state's number in the window manager's protocol. */
const iconicState = 3

async function loadForX11(): Promise<Query> {
  const { default: x11 } = await import('x11')
  const ask = <T>(run: (reply: (error: Error | null, value: T) => void) => void) =>
    new Promise<T>((resolve, reject) => run((error, value) => (error ? reject(error) : resolve(value))))
  const { client } = await ask<import('x11').XDisplay>(reply => x11.createClient({}, reply))
  client.on('error', () => {}) // the window may have closed
  // The atom's number stays the same for the whole X session, so one lookup serves all later
  // queries.
  const state = await ask<number>(reply => client.InternAtom(false, 'WM_STATE', reply))
  return async handle => {
    // Reads one 32-bit unit from the start of the property, whatever its type, and leaves the
    // property in place.
    const { data } = await ask<{ data: Buffer }>(reply =>
      client.GetProperty(0, handle, state, 0, 0, 1, reply),
    )
    // A window without the property gives empty data; the length check makes that false where
    // `readUInt32LE` would throw.
    return data.length >= 4 && data.readUInt32LE(0) === iconicState
  }
}
