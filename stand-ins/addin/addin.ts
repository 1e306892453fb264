/*
 * Acts as the add-in of a presentation program, between the buttons a user presses and a client at
 * the other end of a pipe. Presses and pipe messages look up a handler in one of two tables and
 * run it through `run`, which turns a failure into `state.error` and emits `change`. Each open
 * presentation has its own `SlideShow`, and the active one's fields are copied over the shared
 * `state` by `follow`. A button that needs a link or a user is held back until the second hello
 * reply or a sign-in arrives. The lesson is set by the client's messages, and its arrival can
 * start a show.
 */
import type { ToAddin } from '@/shared/addin-messages'
import { sameId, type Id } from '@/shared/records/id'
import { findServer, serverList } from '@/shared/service-constants'
import { EventEmitter } from 'node:events'
import { basename, extname } from 'node:path'
import { assistantSide } from './assistant'
import type { ClientProcess } from './client-process'
import { deck, otherDeck, type Deck } from './deck/deck'
import type { PipeClient } from './pipe-client'
import { Questions } from './questions'
import { SlideShow } from './slide-show'
import type { AddinState, Button, ButtonOptions, Program, ProgramEvents } from './state'

/**
 * Ties each op to a handler that takes just that op's message. The handlers are optional, and an
 * op without one is ignored when its message arrives.
 */
export type Commands = { [Op in ToAddin['op']]?: (message: ToAddin<Op>) => unknown }

/** The add-in: its buttons, and its answers to the client's commands. */
export class Addin extends EventEmitter<ProgramEvents> implements Program {
  /**
   * One object for the add-in's whole life. The shows, the questions and the assistant are all
   * given this reference, so change its fields in place and never replace it.
   */
  readonly state: AddinState = {
    ...{ title: deck.title, steps: [], presentations: [] },
    edition: 0,
    ...{ linked: false, configindex: 0, canResume: false, settings: {} },
    ...{ slideIds: [], slide: 1, step: 0, display: 0, displays: 1 },
    ...{ assistant: { isAllowed: false, hasButtons: false }, textBoxes: [] },
  }
  /**
   * These three are fields and not methods, so the owner of the add-in can assign others. Until
   * then they give no position, no view and no screens.
   */
  showOrigin = (): { left?: number; top?: number } => ({})
  editView = () => ({})
  screens = () => []

  /** The open presentations, and the active one. */
  private readonly shows: SlideShow[] = []
  /**
   * Its state is what `follow` copies into the shared one. Set it through `activate`, which copies
   * the fields too.
   */
  private show: SlideShow
  /** The show that has begun last. Another presentation may be the active one by now. */
  private begun: SlideShow
  private readonly questions: Questions
  /**
   * Reported as the opening time of every presentation, including those opened later.
   */
  private readonly openedAt = Date.now()
  /**
   * The text is kept as it came, because the next hello sends it back to the client. The cookie is
   * read from it for the shows.
   */
  private user: { text: string; cookie: string } | undefined
  private token = ''
  /**
   * Counts the replies on the current connection. `sayHello` sets it back to 0, as a new
   * connection brings its own two replies.
   */
  private helloReplies = 0
  /** What the client sends waits for this. */
  private frozen = Promise.resolve()
  /**
   * Ends the current freeze early. It does nothing until there has been one.
   */
  private thaw = () => {}
  /** The button that waits for the link or the sign-in. */
  private onLinked: (() => void) | undefined
  private onSignedIn: (() => void) | undefined
  /** A show begins as soon as there is a lesson. */
  private wantsShow = false

  constructor(
    private readonly pipe: PipeClient,
    private readonly client: ClientProcess,
    private readonly service: string,
    private readonly folder: string,
  ) {
    super()
    // Opened without `openFile`, so no `presentationopened` is sent. The client learns of this
    // presentation from the hello message.
    this.show = this.begun = this.open(deck)
    this.follow()
    this.questions = new Questions(this.state, pipe, () => this.follow())
    const assistant = assistantSide(this, pipe)
    // The assistant's handlers join the same two tables, so `press` and the pipe's messages find
    // them like the others.
    Object.assign(this.commands, assistant.commands)
    Object.assign(this.buttons, assistant.buttons)
    pipe.on('open', () => this.sayHello())
    pipe.on('close', () => void this.run(() => this.onClosed()))
    pipe.on('message', message => {
      // A message waits for the freeze that holds when it arrives, and waiting messages start in
      // the order they came. They don't wait for each other to finish, so the slow part of one
      // command can overlap the next.
      void this.frozen.then(() => this.run(() => this.commands[message.op]?.(message as never)))
    })
  }

  /**
   * Presentations are counted from 1. Without a number, or with one that isn't open, the active
   * presentation's pictures are returned.
   */
  pictures(presentation?: number): string[][] {
    const { slides } = (this.shows[Number(presentation) - 1] ?? this.show).deck
    return slides.map(({ pictures }) => pictures)
  }

  private open(file: Deck): SlideShow {
    // The last argument is a function because the server, cookie and token change during a show's
    // life. The show gets the values of the moment at which it asks.
    const show = new SlideShow(file, this.state, this.pipe, this.folder, () => ({
      service: this.service,
      host: (findServer(this.state.configindex) ?? serverList[0]).domain,
      cookie: this.user?.cookie ?? '',
      token: this.token,
    }))
    this.shows.push(show)
    this.state.presentations!.push(show.state)
    return show
  }

  /**
   * Call this after changing the active show, or the pages keep the old slide and step. The copy
   * is shallow.
   */
  private follow(): void {
    Object.assign(this.state, this.show.state)
    this.emit('change')
  }

  /**
   * Takes a number counted from 1, at most one more than are open, as a call opens at most one
   * file. With one open, 2 opens `otherDeck`. With two open, 3 opens a copy of the first under
   * `C:\课件\周四班\`. The copy has its own slide list, so edits to it leave the first alone, and its
   * own path, by which presentations are told apart.
   */
  private activate(presentation: number): void {
    if (presentation > this.shows.length) {
      const { deck: first } = this.shows[0]!
      const copy = { ...first, slides: [...first.slides], path: first.path.replace('课件', '课件\\周四班') }
      this.openFile(this.shows.length === 1 ? otherDeck : copy)
    }
    this.show = this.shows[presentation - 1]!
    Object.assign(this.state, this.show.state)
  }

  private openFile(file: Deck): void {
    this.open(file)
    this.pipe.send({ op: 'presentationopened', path: file.path, name: file.title })
  }

  /** The user opens a file with the program. Each has the slides of the second presentation. */
  openPath(path: string): void {
    // A file that is open already is only made active. For a new one `known` is -1, so `known + 1`
    // is 0 and the length is used, which is the number of the show just added. A file found at
    // index 0 gives 1.
    const known = this.shows.findIndex(({ deck }) => deck.path === path)
    const title = basename(path, extname(path))
    if (known < 0) this.openFile({ ...otherDeck, slides: [...otherDeck.slides], title, path })
    this.activate(known + 1 || this.shows.length)
    this.emit('change')
  }

  /** The show that the client means, or else the active one. */
  private showOf(presentation: Id | undefined): SlideShow | undefined {
    // An id that matches no presentation also falls back to the active one. The result is
    // undefined when the presentation has no show, and the callers' `?.` then drops the command.
    const named = this.shows.find(({ state }) => sameId(state.presentationId, presentation)) ?? this.show
    return named.state.show && named
  }

  /**
   * An unknown button throws at once, while a failure inside a handler ends up in `state.error`.
   * `Object.hasOwn` keeps inherited names such as `toString` from passing as buttons. The
   * presentation becomes active before the handler runs, because the handlers work on the active
   * show.
   */
  press(button: Button, { presentation, ...options }: ButtonOptions): Promise<void> {
    if (!Object.hasOwn(this.buttons, button)) throw new Error(`There is no button ${button}.`)
    if (presentation) this.activate(presentation)
    this.state.error = undefined
    return this.run(() => this.buttons[button]!(options))
  }

  /**
   * Doesn't reject when the action fails, which is why callers may drop the promise with `void`.
   */
  private async run(action: () => unknown): Promise<void> {
    try {
      const result = action()
      // Shows what the action has changed so far, before a long wait such as an upload. The call
      // at the end shows the outcome.
      this.follow()
      await result
    } catch (error) {
      this.state.error = (error as Error).message
      console.error('add-in:', this.state.error)
      // A show that was still uploading when the action failed is ended, so that it doesn't stay
      // in that stage.
      if (this.show.state.show?.stage === 'uploading') this.show.end()
    }
    this.follow()
  }

  private readonly buttons: { [B in Button]?: (options: ButtonOptions) => unknown } = {
    'start-lesson': () =>
      this.whenSignedIn(() => {
        if (this.state.lessonId) this.beginShow()
        else this.pipe.send({ op: 'newlesson', title: deck.title, path: deck.path })
      }),
    'resume-lesson': () => this.whenSignedIn(() => this.resumeLesson()),
    'end-lesson': () => this.whenLinked(() => this.pipe.send({ op: 'endlesson' })),
    'sign-in': () => this.whenSignedIn(() => {}),
    'sign-out': () => this.whenLinked(() => this.pipe.send({ op: 'logoff' })),
    'switch-server': ({ configindex }) =>
      this.whenLinked(() => this.pipe.send({ op: 'switchconfigindex', configindex })),
    settings: () => this.whenLinked(() => this.pipe.send({ op: 'settings' })),
    feedback: () => this.whenLinked(() => this.pipe.send({ op: 'feedback' })),
    about: () => this.whenLinked(() => this.pipe.send({ op: 'aboutus' })),
    questions: () => this.whenSignedIn(() => this.questions.open()),
    'close-questions': () => this.questions.close(),

    'start-show': () => this.beginShow(),
    'enter-show': () => this.show.enter(),
    next: () => this.show.next(),
    prev: () => this.show.prev(),
    'go-to': ({ to = 1 }) => this.show.goTo(to),
    'end-show': () => this.show.end(),
    freeze: ({ milliseconds = 30_000 }) => {
      // Releases what an earlier freeze still holds. Without this its resolver would be
      // overwritten, and those messages would wait for its timer.
      this.thaw()
      this.frozen = new Promise(done => setTimeout((this.thaw = done), milliseconds))
    },
    'use-display': ({ display = 0 }) => (this.show.state.display = display),
    'insert-slide': ({ to = this.show.state.slide + 1 }) => this.edit(this.show.insert(to)),
    'paste-slide': ({ of = 1, from = 1, to = this.show.state.slide + 1 }) =>
      this.edit(this.show.insert(to, this.shows[of - 1]!.deck.slides[from - 1])),
    'delete-slide': ({ to = this.show.state.slide }) => this.edit(this.show.delete(to)),
    'move-slide': ({ from = this.show.state.slide, to = 1 }) => this.edit(this.show.move(from, to)),
  }

  /**
   * What a handler returns is awaited by `run`, so a promise that is returned has its failure
   * reported too.
   */
  private readonly commands: Commands = {
    helloexe: reply => this.onHelloReply(reply),
    updateuser: ({ user }) => this.setUser(user),
    // The button that asked for the sign-in is forgotten. Otherwise it would go off at some later
    // sign-in.
    logincanceled: () => (this.onSignedIn = undefined),
    switchconfigindex: ({ configindex }) => (this.state.configindex = configindex),
    // `op` is taken out so that it doesn't land among the settings. Settings that the message
    // leaves out keep their values.
    settingschange: ({ op: _op, ...settings }) => Object.assign(this.state.settings, settings),
    updatelesson: ({ lesson, haslessons }) => this.setLesson(lesson, haslessons),
    lessonfinished: () => this.setLesson(undefined),
    forcequit: () => this.setLesson(undefined),
    prestitle: () => this.pipe.send({ op: 'prestitle', title: deck.title }),

    // Ignored for a path that isn't open and for a presentation that is already being shown. It
    // has to be activated first, because `beginShow` starts the active one.
    tryfullscreen: ({ path }) => {
      const named = this.shows.find(({ deck }) => deck.path === path)
      if (!named || named.state.show) return
      this.activate(this.shows.indexOf(named) + 1)
      this.beginShow()
    },
    // Goes to the show that began last, while `startupload` goes to the active one.
    showpresasync: () => this.begun.prepare(),
    startupload: () => this.show.prepare({ again: true }),
    tryshowpresentation: () => this.begun.enter(),
    next: ({ presentation }) => this.showOf(presentation)?.next(),
    prev: ({ presentation }) => this.showOf(presentation)?.prev(),
    navtoslide: ({ presentation, to }) => this.showOf(presentation)?.goTo(to),
    // With `cleardataonly` just the lesson is dropped, and the slides stay on the screen.
    endshow: ({ presentation, cleardataonly }) =>
      cleardataonly ? this.detachShow() : this.showOf(presentation)?.end(),

    onekeysetquestions: ({ hwnd }) => {
      this.state.questionWindow = hwnd
      this.emit('raise', hwnd)
    },
    closeonekeywnd: () => (this.state.questionWindow = undefined),
    onekeyrunparse: () => this.questions.parse(),
    onekeyrerun: () => this.questions.parse(),
    insertallquestions: ({ questions }) => {
      this.questions.insert(questions)
      this.shows[0]!.forgetUpload()
    },

    // Without a window handle there is nothing to raise. The same goes for the two below.
    newlesson: ({ hwnd }) => hwnd && this.emit('raise', hwnd),
    login: ({ hwnd }) => hwnd && this.emit('raise', hwnd),
    settopwnd: ({ hwnd }) => hwnd && this.emit('raise', hwnd),
    activate: ({ active }) => {
      if (active) this.emit('activate')
      this.pipe.send({ op: 'activated' })
    },
  }

  // ── The link

  private sayHello(): void {
    const { position } = this.show
    // Only a running show reports its lesson and slide. In other cases the spreads below are given
    // a false or empty value and add no fields.
    const isRunning = this.show.state.show?.stage === 'running'
    this.helloReplies = 0
    this.pipe.send({
      op: 'helloexe',
      presinfos: this.shows.map(({ deck }) => ({ Name: deck.title, Path: deck.path, OpenAt: this.openedAt })),
      curpresname: this.show.deck.title,
      user: this.user?.text,
      ...(isRunning && position && { lessonid: position.lessonid, presentation: position.presentation }),
      ...(isRunning && position && { sid: position.slideid, si: this.show.state.slide }),
    })
  }

  /** The first reply is the main process's. Only the second tells that a page is listening. */
  private onHelloReply(reply: ToAddin<'helloexe'>): void {
    // Later replies are passed over as well, so the state is set once for each connection.
    if (++this.helloReplies !== 2) return
    const { lang, shareddesktop, slidenavinterval, configindex = 0 } = reply
    const { state } = this
    Object.assign(state, { linked: true, configindex, settings: { lang, shareddesktop, slidenavinterval } })
    // Comes before the lesson, because the choice below depends on whether there is a user.
    this.setUser(reply.user)
    // Set only if this add-in has started the client. It is cleared so that one start is reported
    // once.
    if (this.client.startedAt) {
      this.pipe.send({ op: 'lumostarttime', startat: this.client.startedAt, readyat: Date.now() })
      this.client.startedAt = undefined
    }

    // There are three cases. A lesson in the reply is taken over. If there is none, but a lesson,
    // a show and a user are known here, the client is asked to resume. Otherwise the shows end,
    // and the lesson can be resumed later if there was one.
    if (reply.lesson) this.setLesson(reply.lesson)
    else if (state.lessonId && this.show.state.show && this.user) this.resumeLesson()
    else this.setLesson(undefined, Boolean(state.lessonId))
    // Taken out before it runs, so that it runs once and anything the action puts there itself is
    // kept.
    const { onLinked } = this
    this.onLinked = undefined
    onLinked?.()
  }

  private onClosed(): void {
    this.state.linked = false
    // A class is waiting for its slides.
    if (this.pipe.isWanted && this.state.show && this.state.lessonId) this.client.start('from=addin')
  }

  /**
   * Runs the action now or holds it for the link. There is one place for it, so a second press
   * before the link replaces the first. An open pipe means that the replies are still on their
   * way, and no client needs to be started.
   */
  private whenLinked(action: () => void): void {
    if (this.state.linked) return action()
    this.onLinked = action
    if (!this.pipe.isOpen) this.client.start('from=addin')
  }

  // ── User and lesson

  private whenSignedIn(action: () => void): void {
    // The link comes first, since only the client can sign a user in. After the hello the user is
    // set before this runs, so someone already signed in isn't asked again.
    this.whenLinked(() => {
      if (this.user) return action()
      this.onSignedIn = action
      this.pipe.send({ op: 'login' })
    })
  }

  /**
   * Without a text the user is signed out, and the permission is asked for without an id.
   */
  private setUser(text: string | undefined): void {
    const { id, name, cookie = '' } = JSON.parse(text ?? '{}') as { id?: Id; name?: string; cookie?: string }
    this.user = text ? { text, cookie } : undefined
    this.state.userName = name
    this.pipe.send({ op: 'prepassistantpermission', userid: id })
    const { onSignedIn } = this
    // Signing out leaves a waiting button in place. It is run by the next sign-in or dropped by
    // `logincanceled`.
    if (!text || !onSignedIn) return
    this.onSignedIn = undefined
    onSignedIn()
  }

  /**
   * Without a text there is no lesson: all shows end, not just the active one, and id and token
   * are emptied. `goesOn` tells whether the lesson can be resumed.
   */
  private setLesson(text: string | undefined, goesOn = false): void {
    if (!text) for (const show of this.shows) show.end()
    const { id, token = '' } = JSON.parse(text ?? '{}') as { id?: string; token?: string }
    // A show that the teacher has started before the lesson is joined to it.
    const isEarly = id !== this.state.lessonId && this.show.state.show
    this.token = token
    // Must come after the comparison above, which needs the old id, and before `beginShow`, so
    // that the show starts with the new lesson in place.
    this.state.lessonId = id
    this.state.canResume = goesOn
    const { wantsShow } = this
    // Cleared even if no lesson came, so that an unanswered wish doesn't start a show with some
    // later lesson.
    this.wantsShow = false
    if (id && (wantsShow || isEarly)) this.beginShow()
  }

  /**
   * The wish is needed because the same lesson may come back with an unchanged id, and then
   * nothing else in `setLesson` would start the show.
   */
  private resumeLesson(): void {
    this.wantsShow = true
    this.pipe.send({ op: 'resumelesson' })
  }

  private async edit(uploaded: Promise<void>): Promise<void> {
    // Raised before the wait, so the pages learn of the changed slides while the upload is still
    // going on.
    this.state.edition++
    await uploaded
  }

  private beginShow(): void {
    // Set first, so that the client's `showpresasync` and `tryshowpresentation` reach this show
    // even if another is activated meanwhile.
    this.begun = this.show
    this.show.begin(this.showOrigin())
  }

  /** The show goes on without the class. */
  private detachShow(): void {
    // No show is ended here. As the id is gone, a lesson that arrives during the show counts as
    // new, and the show is joined to it.
    this.state.canResume = true
    this.state.lessonId = undefined
  }
}
