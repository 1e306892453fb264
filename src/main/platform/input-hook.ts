/** The system-wide mouse hook. It tells the page of clicks that went through its window to the slide show. */
import { platformProfile } from '@/shared/platform'
import { app, screen } from '@/shell'
import type { UiohookMouseEvent } from 'uiohook-napi'
import { lumo } from '../lumo'

export type SystemEventHook = Awaited<ReturnType<typeof loadSystemEventHook>>

/** Rejects where there is no hook. */
export async function loadSystemEventHook() {
  // Without a display the library aborts the whole process.
  const hasDisplay =
    process.platform === 'win32' || (process.env['DISPLAY'] && !app.commandLine.hasSwitch('headless'))
  if (platformProfile() !== 'win32' || !hasDisplay) throw new Error('no input hook on this system')
  const { uIOhook } = await import('uiohook-napi')
  let isDelivering = false
  /** The window may take the clicks again before the finger is lifted. */
  let wentThrough = false

  function onPress(event: UiohookMouseEvent): void {
    wentThrough = lumo.isPenetrate
    if (isDelivering) console.log(JSON.stringify(event))
  }

  function onClick(event: UiohookMouseEvent): void {
    const { win } = lumo.main
    if (!isDelivering || !wentThrough || !win) return
    // Only the main process can convert the point when displays differ in size or scale.
    const { x, y } = screen.screenToDipPoint({ x: event.x, y: event.y })
    const origin = win.getContentBounds()
    const click = { ...event, type: 'mouseclick' as const, clientX: x - origin.x, clientY: y - origin.y }
    lumo.main.send('mouse-down-point', click)
    console.log(JSON.stringify(click))
  }

  function stopNativeHook(): void {
    isDelivering = false
    try {
      uIOhook.stop()
    } catch (error) {
      console.error('[iohook] exception:%s', error)
    }
  }

  return {
    addHook(): void {
      uIOhook.start()
      uIOhook.on('click', onClick)
      uIOhook.on('mousedown', onPress)
      isDelivering = true
      lumo.addiohook = true
    },
    startHook: () => void (isDelivering = true),
    /** The native hook keeps running. */
    stopHook: () => void (isDelivering = false),
    /** For the rest of the run. */
    unloadHook(): void {
      stopNativeHook()
      console.log('Hook unloadHook')
    },
    clearHook(): void {
      stopNativeHook()
      uIOhook.removeAllListeners()
      lumo.addiohook = false
    },
  }
}
