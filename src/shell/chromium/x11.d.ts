/** The part of the `x11` package that the shell uses; the package has no types of its own. */
declare module 'x11' {
  // Most requests that answer do so later through such a callback; `value` means something only
  // when `error` is null. A request without a reply reports a failure through the client's `error`
  // event.
  type Reply<T> = (error: Error | null, value: T) => void

  export interface XEvent {
    name: string
    wid: number
    parent?: number
    event?: number
    /** The window that was configured; `wid` is the one that was watched. */
    wid1?: number
    x: number
    y: number
    width: number
    height: number
    overrideRedirect?: boolean
    atom?: number
    message_type?: number
    data?: number[]
    mode?: number
    detail?: number
    keycode?: number
    rootx?: number
    rooty?: number
    buttons?: number
    time?: number
    rawData: Buffer
  }

  export interface XClient {
    on(event: 'event', listener: (event: XEvent) => void): void
    on(event: 'error', listener: (error: Error) => void): void
    on(event: 'end', listener: () => void): void
    atoms: Record<string, number>
    terminate(): void
    /**
     * With `onlyIfExists` true, a name that the server doesn't know gives 0 instead of an error.
     */
    InternAtom(onlyIfExists: boolean, name: string, reply: Reply<number>): void
    /**
     * `eventMask` replaces this client's earlier mask on the window, so pass all wanted events
     * together. Other clients' masks are unaffected.
     */
    ChangeWindowAttributes(wid: number, values: { eventMask?: number; overrideRedirect?: number }): void
    ChangeProperty(
      mode: 0,
      wid: number,
      name: number,
      type: number,
      format: 8 | 32,
      data: number[] | Buffer | string,
    ): void
    DeleteProperty(wid: number, name: number): void
    /**
     * `offset` and `length` count units of four bytes whatever the property's format, so a length
     * of 2 returns at most 8 bytes. A missing property is no error: its type is 0 and its data
     * empty.
     */
    GetProperty(
      remove: 0,
      wid: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      reply: Reply<{ type: number; data: Buffer }>,
    ): void
    /**
     * The position is relative to the parent, which is often a window manager's frame.
     * `TranslateCoordinates` gives the place on the root.
     */
    GetGeometry(
      wid: number,
      reply: Reply<{ xPos: number; yPos: number; width: number; height: number; depth: number }>,
    ): void
    TranslateCoordinates(
      from: number,
      to: number,
      x: number,
      y: number,
      reply: Reply<{ destX: number; destY: number }>,
    ): void
    /**
     * Fails if a window isn't viewable or the rectangle reaches outside the screen. It also reads
     * pixmaps, such as one from `NameWindowPixmap`.
     */
    GetImage(
      format: 2,
      wid: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      reply: Reply<{ data: Buffer }>,
    ): void
    QueryPointer(wid: number, reply: Reply<PointerPlace>): void
    /**
     * The outer list has an entry for each keycode from `first`: with `first` 8, entry 2 belongs
     * to keycode 10.
     */
    GetKeyboardMapping(first: number, count: number, reply: Reply<number[][]>): void
    /** Until `UngrabServer` all other clients wait. */
    GrabServer(): void
    UngrabServer(): void
    /**
     * `modifiers` must match exactly, and Caps Lock and Num Lock count, so a shortcut that should
     * work with them on needs a grab for each combination. Fails if another client holds the same
     * one.
     */
    GrabKey(
      wid: number,
      ownerEvents: 0,
      modifiers: number,
      key: number,
      pointerMode: 1,
      keyboardMode: 1,
      reply: Reply<void>,
    ): void
    /**
     * Here `key` comes before `modifiers`, the reverse of `GrabKey`. Both are numbers, so the
     * compiler won't notice a swap.
     */
    UngrabKey(wid: number, key: number, modifiers: number): void
    GetSelectionOwner(selection: number, reply: Reply<number>): void
    GetWindowAttributes(wid: number, reply: Reply<{ visual: number }>): void
    QueryTree(wid: number, reply: Reply<{ parent: number }>): void
    AllocID(): number
    /**
     * Free the resource first: an id reused while its old resource still exists makes the next
     * creation fail.
     */
    ReleaseID(id: number): void
    CreateColormap(id: number, wid: number, visual: number, allocate: 0): void
    FreeColormap(id: number): void
    FreePixmap(id: number): void
    /**
     * The window stays invisible until `MapWindow`. If its depth differs from the parent's,
     * `attributes` needs a colormap for its visual and a border pixel, or the server refuses it.
     */
    CreateWindow(
      wid: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      borderWidth: number,
      depth: number,
      windowClass: number,
      visual: number,
      attributes: Record<string, number>,
    ): void
    DestroyWindow(wid: number): void
    ReparentWindow(wid: number, parent: number, x: number, y: number): void
    MapWindow(wid: number): void
    UnmapWindow(wid: number): void
    MoveWindow(wid: number, x: number, y: number): void
    MoveResizeWindow(wid: number, x: number, y: number, width: number, height: number): void
    RaiseWindow(wid: number): void
    /**
     * Fails for a window that isn't viewable, so it has to be mapped first.
     */
    SetInputFocus(wid: number, revertTo: number): void
    /**
     * `mask` picks the receivers: clients that selected one of these events on `to`. With 0 the
     * event goes to the client that created the window.
     */
    SendEvent(to: number, propagate: 0, mask: number, event: Record<string, unknown>): void
    SendClientMessage(to: number, wid: number, type: number, format: 32, data: number[], mask?: number): void
    require(extension: 'shape', reply: Reply<Shape>): void
    require(extension: 'xtest', reply: Reply<XTest>): void
    require(extension: 'randr', reply: Reply<RandR>): void
    require(extension: 'composite', reply: Reply<Composite>): void
    require(extension: 'fixes', reply: Reply<Fixes>): void
    require(extension: 'xinput', reply: Reply<XInput>): void
    require(extension: 'screen-saver', reply: Reply<ScreenSaver>): void
  }

  export interface Shape {
    Rectangles(
      operation: 0,
      kind: number,
      wid: number,
      x: number,
      y: number,
      rectangles: [number, number, number, number][],
    ): void
    /**
     * Removes the shape, so that the whole window counts again. An empty list in `Rectangles` does
     * the opposite and leaves no area at all.
     */
    Mask(operation: 0, kind: number, wid: number, x: number, y: number, bitmap: 0): void
  }

  export interface PointerPlace {
    rootX: number
    rootY: number
    /** The child of the window that is under the pointer. */
    child: number
    /**
     * Holds the pressed mouse buttons as well as the modifier keys.
     */
    keyMask: number
  }

  export interface Composite {
    /** Makes the picture of a window on the root, which is kept for the compositor, usable as a pixmap. */
    NameWindowPixmap(wid: number, pixmap: number): void
  }

  export interface CursorImage {
    x: number
    y: number
    width: number
    height: number
    /**
     * The hot spot within the image. `x` and `y` are where it points, so with `x` 200 and `xhot` 4
     * the picture starts at 196.
     */
    xhot: number
    yhot: number
    /** Blue, green, red and alpha. */
    cursorImage: Buffer
  }

  export interface Fixes {
    GetCursorImage(reply: Reply<CursorImage>): void
  }

  export interface XTest {
    FakeInput(type: number, detail: number, delay: number, wid: number, x: number, y: number): void
  }

  export interface RandR {
    GetScreenResourcesCurrent(wid: number, reply: Reply<{ crtcs: number[] }>): void
    /**
     * Gives 0 if no output is primary. Otherwise look for the CRTC whose `output` contains it.
     */
    GetOutputPrimary(wid: number, reply: Reply<number>): void
    /** `output` is empty while it shows nothing. */
    GetCrtcInfo(
      crtc: number,
      since: number,
      reply: Reply<{ x: number; y: number; width: number; height: number; output: number[] }>,
    ): void
  }

  export interface ScreenSaver {
    /** `idle` is in milliseconds. */
    QueryInfo(wid: number, reply: Reply<{ idle: number }>): void
  }

  export interface XInput {
    XISelectEvents(wid: number, events: { deviceId: number; mask: string[] }): void
  }

  export interface XDisplay {
    client: XClient
    /**
     * The bits that vary among one client's ids. Two windows whose other bits agree belong to the
     * same client.
     */
    resource_mask: number
    screen: { root: number; pixel_width: number; pixel_height: number }[]
  }

  const x11: {
    createClient(options: { display?: string }, reply: Reply<XDisplay>): void
  }
  export default x11
}
