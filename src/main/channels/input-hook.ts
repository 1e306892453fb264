import { lumo } from '../lumo'
import { loadSystemEventHook } from '../platform/input-hook'
import { listen } from './answer'

export function answerInputHook(): void {
  // Loading takes a moment; the commands must still run in their order.
  let queue = Promise.resolve()
  const inOrder = (command: () => void | Promise<void>) => () => (queue = queue.then(command))

  listen('add-iohook', inOrder(addHook))
  listen(
    'stop-iohook',
    inOrder(() => lumo.systemEventHook?.stopHook()),
  )
  listen(
    'unload-hook',
    inOrder(() => lumo.systemEventHook?.unloadHook()),
  )
}

async function addHook(): Promise<void> {
  if (lumo.addiohook) return lumo.systemEventHook?.startHook()
  try {
    lumo.systemEventHook = await loadSystemEventHook()
    lumo.systemEventHook.addHook()
  } catch (error) {
    setTimeout(() => console.error('addiohook error:', error), 5000)
  }
}
