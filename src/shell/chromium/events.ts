import { EventEmitter } from 'node:events'

export interface Preventable {
  preventDefault(): void
  readonly defaultPrevented: boolean
}

/** An event that listeners can cancel. */
export function preventable<T extends object>(details?: T): T & Preventable {
  let defaultPrevented = false
  const event: Preventable = {
    preventDefault: () => void (defaultPrevented = true),
    get defaultPrevented() {
      return defaultPrevented
    },
  }
  return Object.assign(event, details)
}

/**
 * Base class of the shell's emitters. Electron's types declare more than this shell implements; calling a
 * missing member throws a clear error.
 */
export class Emitter extends EventEmitter {}
Object.setPrototypeOf(
  Emitter.prototype,
  new Proxy(EventEmitter.prototype, {
    get(target, key, object: object) {
      const looksLikeMethod = typeof key === 'string' && /^(?!to)[a-z]+[A-Z]/.test(key)
      if (key in target || !looksLikeMethod) return Reflect.get(target, key, object) as unknown
      return () => {
        throw new Error(`The Chromium shell has no ${object.constructor.name}.${key}; add it there`)
      }
    },
  }),
)

/** Events from windows and pages; `app` re-emits most of them under the same name. */
export const shellEvents = new EventEmitter()

/**
 * Electron throws when a destroyed window is used. So does this shell, so that the mistake is found on
 * every system.
 */
export function retire(object: EventEmitter): void {
  const former = Object.getPrototypeOf(object) as object
  const alive = new Set<string | symbol>(['isDestroyed', ...Object.keys(EventEmitter.prototype)])
  // X events still reach `onFocus` and similar handlers during teardown.
  const isAlive = (key: string | symbol) => alive.has(key) || /^(on[A-Z]|constructor$)/.test(String(key))
  const destroyed = () => {
    throw new TypeError('Object has been destroyed')
  }
  const retired = new Proxy(former, {
    get: (target, key) => {
      const value: unknown = Reflect.get(target, key, object)
      return typeof value === 'function' && !isAlive(key) ? destroyed : value
    },
  })
  Object.setPrototypeOf(object, retired)
}
