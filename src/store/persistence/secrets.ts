/** Encrypts text so that only the current system user can decrypt it. */
export interface Keyring {
  protect(text: string): string
  unprotect(text: string): string
}

type Tree = Record<string, unknown>
type Path = readonly [string, string?]

/**
 * Where the state holds credentials. Add-in messages carry tokens and upload credentials in many fields,
 * so they are protected whole.
 */
const secrets: Path[] = [
  ['auth'],
  ['sid'],
  ['addin', 'token'],
  ['liveParams', 'appToken'],
  ['liveParams', 'rtmpUrl'],
  ['meeting', 'token'],
  ['meeting', 'privateMapKey'],
  ['addinMsg'],
  ['addinReceiveMsg'],
  ['macAddinMsg'],
  ['macAddinReceiveMsg'],
]

const read = (tree: Tree, [first, second]: Path): unknown =>
  second === undefined ? tree[first] : (tree[first] as Tree | null | undefined)?.[second]

const change = (tree: Tree, [first, second]: Path, value: unknown): Tree => ({
  ...tree,
  [first]: second === undefined ? value : { ...(tree[first] as Tree), [second]: value },
})

interface Sealed {
  $protected: string
}
const isSealed = (value: unknown): value is Sealed =>
  typeof value === 'object' && value !== null && '$protected' in value

/**
 * Encrypts the credentials in the state file. The system's key becomes available only after the store is
 * created, so until then stored secrets stay encrypted and are written back unchanged.
 */
export function createVault() {
  const locked = new Map<Path, Sealed>()
  let keyring: Keyring | undefined

  function seal(secret: Path, value: unknown): unknown {
    if (!value) return locked.get(secret) ?? value
    try {
      return keyring && { $protected: keyring.protect(JSON.stringify(value)) }
    } catch (error) {
      console.error(`[store] ${secret.join('.')} is not saved, the system refused to protect it:`, error)
      return undefined
    }
  }

  return {
    /** The state with its secrets encrypted, for writing. */
    seal: (state: Tree): Tree =>
      secrets.reduce((tree, secret) => change(tree, secret, seal(secret, read(tree, secret))), state),

    /** Replaces encrypted values with their initial ones. Plain text from an earlier version is kept. */
    lock: (stored: Tree, initial: Tree): Tree =>
      secrets.reduce((tree, secret) => {
        const value = read(tree, secret)
        if (!isSealed(value)) return tree
        locked.set(secret, value)
        return change(tree, secret, read(initial, secret))
      }, stored),

    /** Decrypts the secrets into the state, except those that have a newer value or cannot be decrypted. */
    unlock(state: Tree, systemKeyring: Keyring): void {
      keyring = systemKeyring
      for (const [secret, { $protected }] of locked) {
        try {
          const value: unknown = JSON.parse(keyring.unprotect($protected))
          if (!read(state, secret)) Object.assign(state, change(state, secret, value))
        } catch {
          console.error(`[store] ${secret.join('.')} is lost, the system could not read it`)
        }
      }
      locked.clear()
    },
  }
}
