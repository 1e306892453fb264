import type { Computer } from '../world/computer'
import { isVisible, modalMark, visibleText } from './sight'

type Name = string | RegExp

const controls = 'button, a[href], input, [role=button], [role=tab], [role=option]'

const lessonAddress = /^#\/(?:teacher|student)\?.*\bid=(\d+)/

const keyCodes = { Enter: 13, Escape: 27, ArrowLeft: 37, ArrowUp: 38, ArrowRight: 39, ArrowDown: 40 }

/** Somebody at a computer: sees a window, mostly the main one, and uses it with mouse and keyboard. */
export class Person {
  constructor(
    readonly name: string,
    public computer: Computer,
    private readonly windowName?: string,
  ) {}

  private readonly others = new Map<string, Person>()

  private get window() {
    const { computer, windowName } = this
    if (computer.isAsleep) return undefined
    return (windowName ? computer.pageIn(windowName) : computer.page)?.window
  }

  /** The same person at another window, by the route with which it opens, or else its page: "setting", "director". */
  in(windowName: string): Person {
    if (!this.others.has(windowName))
      this.others.set(windowName, new Person(this.name, this.computer, windowName))
    return this.others.get(windowName)!
  }

  /** Presses the button in the window's frame that closes it. */
  closeWindow(): void {
    this.computer.windowIn(this.windowName!)?.close()
  }

  /** Since when this person has been sitting there. */
  satDownAt = 0

  /** Goes to another computer. */
  sitAt(computer: Computer): void {
    this.satDownAt = computer.options.clock.now()
    this.computer = computer
    this.others.clear()
  }

  private get document(): Document | undefined {
    const isHidden = !this.windowName && this.computer.isHidden
    return isHidden ? undefined : this.window?.document
  }

  /** What has been looked for at this moment: before each turn, somebody looks for everything that could be done. */
  private readonly seen = new Map<string, Map<ParentNode, { element: HTMLElement; name?: string }[]>>()

  private visible(selector: string, within: ParentNode) {
    if (this.seen.size === 0) queueMicrotask(() => this.seen.clear())
    if (!this.seen.has(selector)) this.seen.set(selector, new Map())
    const found = this.seen.get(selector)!
    if (!found.has(within)) {
      const elements = [...within.querySelectorAll<HTMLElement>(selector)].filter(isVisible)
      found.set(
        within,
        elements.map(element => ({ element })),
      )
    }
    return found.get(within)!
  }

  /** What can be read in the window. */
  get sees(): string {
    return this.document ? visibleText(this.document.body) : ''
  }

  textOf = (element: Element): string => visibleText(element)

  /** Whether it is on the page, even if it has been folded away. */
  hasRead(text: string): boolean {
    return Boolean(this.document?.body.textContent.includes(text))
  }

  /** The route of the page, such as "/teacher". */
  get route(): string {
    return (this.window?.location.hash.slice(1) ?? '').replace(/\?.*/, '')
  }

  /** Whether the lesson's page is there, perhaps below another. */
  get isTeaching(): boolean {
    return this.lesson?.as === 'teacher'
  }

  /** The lesson could not be entered yet, and the dialog offers to try again. */
  get isShutOut(): boolean {
    return this.modal !== undefined && ['重试', '返回'].every(name => this.control(name))
  }

  /** The lesson on the screen, also if it is over. Pages that lie over it have addresses of their own. */
  get lesson(): { id: string; as: 'teacher' | 'student' } | undefined {
    const address = this.computer.page?.addresses.findLast(one => lessonAddress.test(one)) ?? ''
    const [, id] = lessonAddress.exec(address) ?? []
    const page = this.document?.querySelector('.teacher-index, .student-index')
    return page && id ? { id, as: page.matches('.teacher-index') ? 'teacher' : 'student' } : undefined
  }

  /** Something that can be seen, by its text or label. */
  find<E extends HTMLElement = HTMLElement>(selector: string, name?: Name, within?: Element): E | undefined {
    const place = within ?? this.document
    const found =
      place &&
      this.visible(selector, place).find(
        one => name === undefined || matches((one.name ??= nameOf(one.element)), name),
      )
    return found?.element as E | undefined
  }

  /** The dialog that keeps the mouse from everything else. The newest is on top. */
  get modal(): Element | undefined {
    return this.document && this.visible(`[${modalMark}]`, this.document).at(-1)?.element
  }

  /** A control that can be pressed. */
  control(name: Name, within: Element | undefined = this.modal): HTMLElement | undefined {
    const found = this.find(controls, name, within)
    return found?.matches(':disabled, [aria-disabled=true], [inert] *') ? undefined : found
  }

  press(name: Name, within?: Element): void {
    const control = this.control(name, within)
    if (!control) throw new Error(`${this.name} sees no “${name}” in: ${this.sees}`)
    this.click(control)
  }

  /** When this person has last left a lesson that goes on. */
  leftAt = 0

  async leaveLesson(): Promise<void> {
    // On a bad line the home page may still be there, where the same button closes the client.
    if (!this.lesson) return
    this.leftAt = this.computer.options.clock.now()
    await this.pressInTurn('关闭', '暂不结束')
  }

  /** Takes steps as long as the next button is there. Returns whether it was each time. */
  async pressInTurn(...names: Name[]): Promise<boolean> {
    for (const name of names) {
      if (!this.control(name)) return false
      this.press(name)
      await this.computer.options.clock.pass(1500)
    }
    return true
  }

  /** What this person has seen may change, and the system knows that somebody is there. */
  private use(): void {
    this.seen.clear()
    this.computer.electron.use()
  }

  click(element: Element): void {
    this.use()
    const { PointerEvent = undefined, MouseEvent } = element.ownerDocument.defaultView!
    const options = { bubbles: true, cancelable: true, composed: true, button: 0, detail: 1 }
    const fire = (type: string) => {
      const Kind = type.startsWith('pointer') && PointerEvent ? PointerEvent : MouseEvent
      return element.dispatchEvent(new Kind(type, options))
    }
    for (const type of ['pointerover', 'mouseover', 'pointerdown']) fire(type)
    if (fire('mousedown')) {
      const focusable = element.closest<HTMLElement>('button, a[href], input, textarea, select, [tabindex]')
      if (focusable) focusable.focus()
      else (element.ownerDocument.activeElement as HTMLElement | null)?.blur()
    }
    for (const type of ['pointerup', 'mouseup', 'click']) fire(type)
  }

  doubleClick(element: Element): void {
    this.click(element)
    this.click(element)
    element.dispatchEvent(
      new element.ownerDocument.defaultView!.MouseEvent('dblclick', { bubbles: true, cancelable: true }),
    )
  }

  key(key: keyof typeof keyCodes): void {
    if (!this.window) return
    this.use()
    const { KeyboardEvent, document } = this.window
    const target = document.activeElement ?? document.body
    for (const type of ['keydown', 'keyup'])
      target.dispatchEvent(
        new KeyboardEvent(type, { key, code: key, keyCode: keyCodes[key], bubbles: true, cancelable: true }),
      )
  }

  type(text: string, field: HTMLInputElement | HTMLTextAreaElement): void {
    this.use()
    field.focus()
    field.value = text
    for (const type of ['input', 'change'])
      field.dispatchEvent(new field.ownerDocument.defaultView!.Event(type, { bubbles: true }))
  }

  /** Draws a level line with the mouse. */
  async drawLine(
    canvas: HTMLCanvasElement,
    height: number,
    scale = canvas.clientHeight / canvas.height,
  ): Promise<void> {
    const { MouseEvent } = canvas.ownerDocument.defaultView!
    const moves = { pointerdown: 100, pointermove: 200, pointerup: 300 }
    for (const [type, x] of Object.entries(moves)) {
      const buttons = type === 'pointerup' ? 0 : 1
      const event = new MouseEvent(type, { bubbles: true, cancelable: true, buttons })
      const place = { pointerId: 1, offsetX: x, offsetY: height * scale, getCoalescedEvents: () => [] }
      for (const [key, value] of Object.entries(place)) Object.defineProperty(event, key, { value })
      canvas.dispatchEvent(event)
      await this.computer.options.clock.pass(40)
    }
  }

  /** Chooses a photo of 1 MB in the system's dialog. */
  choosePicture(field: HTMLInputElement, name = 'photo.png'): void {
    this.use()
    const { File, Event } = field.ownerDocument.defaultView!
    const files = [new File([new Uint8Array(1e6)], name, { type: 'image/png' })]
    Object.defineProperty(field, 'files', { value: files, configurable: true })
    field.dispatchEvent(new Event('change', { bubbles: true }))
  }
}

const nameOf = (element: Element): string =>
  element.getAttribute('aria-label') ?? (visibleText(element) || (element as HTMLElement).title)

const matches = (text: string, name: Name) => (typeof name === 'string' ? text === name : name.test(text))
