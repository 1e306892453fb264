import type { PageMessage } from './page-script'

// These functions run in pages, though they are built with the main process, which has no DOM types. They
// are sent there as text and use nothing from outside themselves.
interface PageEvent {
  readonly button: number
  readonly buttons: number
  readonly clientX: number
  readonly clientY: number
  readonly isTrusted: boolean
  readonly detail: number
  readonly screenX: number
  readonly screenY: number
  readonly key: string
  readonly ctrlKey: boolean
  readonly altKey: boolean
  readonly shiftKey: boolean
  readonly metaKey: boolean
  readonly destination: { sameDocument: boolean }
  readonly downloadRequest: string | null
  readonly target: { isContentEditable?: boolean; matches?(selector: string): boolean }
  readonly defaultPrevented: boolean
  readonly dataTransfer: { dropEffect: string }
  readonly pointerId: number
  readonly pointerType: string
  readonly pressure: number
  composedPath(): PageElement[]
  /** Outside pages without encryption lack it. */
  getCoalescedEvents?(): PageEvent[]
  preventDefault(): void
  stopPropagation(): void
}
type Listen = (name: string, listener: (event: PageEvent) => void, options?: { capture: true }) => void
declare const window: { addEventListener: Listen }
declare const navigation: { addEventListener: Listen }
declare const self: unknown
declare const top: unknown
interface PageElement {
  /** The document and the window have no such method. */
  hasPointerCapture?(pointerId: number): boolean
  setPointerCapture(pointerId: number): void
  releasePointerCapture(pointerId: number): void
  getBoundingClientRect(): { left: number; top: number; right: number; bottom: number }
}
declare const document: {
  querySelectorAll(selector: string): Iterable<PageElement>
  elementFromPoint(x: number, y: number): { dispatchEvent(event: object): void } | null
}
declare const MouseEvent: new (type: string, init: object) => object
declare const PointerEvent: typeof MouseEvent
declare const getComputedStyle: (element: object) => { getPropertyValue(name: string): string }

/**
 * Elements with `-webkit-app-region: drag` move the window. As in Electron, the last region in document order
 * that contains the point decides, whatever is painted on top of it.
 */
export function moveByTitleBar(tell: (message: PageMessage) => void): void {
  const isTitleBar = ({ clientX: x, clientY: y, isTrusted, detail }: PageEvent): boolean => {
    if (!isTrusted || detail === 0) return false // from a script or the keyboard
    for (const element of [...document.querySelectorAll('*')].reverse()) {
      const { left, top, right, bottom } = element.getBoundingClientRect()
      if (x < left || x >= right || y < top || y >= bottom) continue
      const style = getComputedStyle(element)
      if (style.getPropertyValue('visibility') !== 'visible') continue
      const region = style.getPropertyValue('-webkit-app-region')
      if (region === 'drag' || region === 'no-drag') return region === 'drag'
    }
    return false
  }
  let dragging = false
  const on = (name: string, listener: (event: PageEvent) => void) =>
    window.addEventListener(name, listener, { capture: true })

  on('mousedown', event => {
    if (event.button !== 0 || !isTitleBar(event)) return
    event.preventDefault()
    event.stopPropagation()
    dragging = true
    tell({ kind: 'drag', phase: 'start', x: event.screenX, y: event.screenY })
  })
  on('mousemove', event => {
    if (!dragging) return
    const released = (event.buttons & 1) === 0
    if (released) dragging = false
    tell({ kind: 'drag', phase: released ? 'end' : 'move', x: event.screenX, y: event.screenY })
  })
  on('click', event => {
    // In Electron the page never sees it.
    if (!isTitleBar(event)) return
    event.preventDefault()
    event.stopPropagation()
  })
  on('mouseup', event => {
    if (!dragging || event.button !== 0) return
    dragging = false
    tell({ kind: 'drag', phase: 'end', x: event.screenX, y: event.screenY })
  })
  on('dblclick', event => {
    if (!isTitleBar(event)) return
    event.stopPropagation()
    tell({ kind: 'title-bar-double-click' })
  })
}

/** As if the mouse had moved. With a mouse event of DevTools, the page would believe that it has the focus. */
export function movePointer(clientX: number, clientY: number): void {
  const place = { clientX, clientY, bubbles: true, composed: true }
  const target = document.elementFromPoint(clientX, clientY)
  target?.dispatchEvent(new PointerEvent('pointermove', { ...place, pointerId: 1, pointerType: 'mouse' }))
  target?.dispatchEvent(new MouseEvent('mousemove', place))
}

/** Keys that a page gets and that might be a shortcut of the client. */
export function reportKeys(tell: (message: PageMessage) => void): void {
  window.addEventListener(
    'keydown',
    ({ key, ctrlKey, altKey, shiftKey, metaKey }) => {
      const held = { Ctrl: ctrlKey, Alt: altKey, Shift: shiftKey, Meta: metaKey }
      const modifiers = Object.keys(held).filter(name => held[name as keyof typeof held])
      if (ctrlKey || altKey || /^(F\d+|Escape)$/.test(key)) {
        tell({ kind: 'key', accelerator: [...modifiers, key.replace('Arrow', '')].join('+') })
      }
    },
    { capture: true },
  )
}

/**
 * Runs in every page and frame, outside ones included: what a browser's window does by itself and a client's
 * window does not.
 */
export function blockBrowserDefaults(): void {
  window.addEventListener('contextmenu', event => event.preventDefault())
  window.addEventListener('keydown', event => {
    const { key, ctrlKey, altKey } = event
    const inText = event.target.isContentEditable && /^[biku]$/i.test(key)
    const ofBrowser = ctrlKey
      ? /^([bdefghijklmnoprstuw\d+=-]|tab|f\d|page.*)$/i
      : altKey
        ? /^(arrow.*|home|[def])$/i
        : /^f([1357]|1[0-2])$/i
    if (ofBrowser.test(key) && !inText) event.preventDefault()
  })
  // A link, picture or file that the page has no use for would open in a window of the browser.
  window.addEventListener('dragover', event => {
    const { target, defaultPrevented, dataTransfer } = event
    if (defaultPrevented || target.isContentEditable || target.matches?.('input, textarea')) return
    event.preventDefault()
    dataTransfer.dropEffect = 'none'
  })
}

/**
 * Runs in every page and frame. Xwayland's mouse has absolute axes, as a pen has, so Chromium reports its buttons as
 * pointer 1, "mouse", and its moves as another pointer, "pen". They are given back to the mouse, unless a pen was pressed
 * last.
 */
export function joinMouseMoves(): void {
  const mouse = { pointerId: 1, pointerType: 'mouse' }
  const on = (name: string, listener: (event: PageEvent) => void) =>
    window.addEventListener(name, listener, { capture: true })
  let isPen = false
  let pressed: PageElement[] = []
  /** Undoes the capture of the moves. */
  let release = () => {}

  on('pointerdown', event => {
    isPen = event.pointerType === 'pen'
    pressed = event.composedPath()
  })
  on('pointerup', () => release())
  for (const name of ['pointermove', 'pointerover', 'pointerout', 'pointerenter', 'pointerleave']) {
    on(name, event => {
      if (isPen || event.pointerType !== 'pen') return
      const { pointerId, buttons, pressure } = event
      const captor = buttons
        ? pressed.find(element => element.hasPointerCapture?.(mouse.pointerId))
        : undefined
      if (captor && !captor.hasPointerCapture!(pointerId)) {
        captor.setPointerCapture(pointerId)
        release = () => captor.releasePointerCapture(pointerId)
      }
      const values = { ...mouse, pressure: pressure || (buttons ? 0.5 : 0) }
      for (const move of [event, ...(event.getCoalescedEvents?.() ?? [])])
        for (const [key, value] of Object.entries(values)) Object.defineProperty(move, key, { value })
    })
  }
}

/** Closing must raise a beforeunload prompt, because only that reaches the main process. Navigating must not. */
export function promptBeforeClosing(): void {
  if (self !== top) return
  let leaving = false
  navigation.addEventListener('navigate', ({ destination, downloadRequest }) => {
    leaving = !destination.sameDocument && downloadRequest === null
  })
  window.addEventListener('beforeunload', event => {
    if (!leaving) event.preventDefault()
    // The main process may still refuse the navigation, and then this page stays.
    leaving = false
  })
}
