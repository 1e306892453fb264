import type { ToAddin } from '@/shared/addin-messages'
import type { Id } from '@/shared/records/id'
import { findServer, serverList } from '@/shared/service-constants'
import { EventEmitter } from 'node:events'
import { assistantSide } from './assistant'
import type { ClientProcess } from './client-process'
import { deck, stepsOfDeck } from './deck/deck'
import type { PipeClient } from './pipe-client'
import { Questions } from './questions'
import { SlideShow } from './slide-show'
import type { AddinState, Button, ButtonOptions, Program, ProgramEvents } from './state'

export type Commands = { [Op in ToAddin['op']]?: (message: ToAddin<Op>) => unknown }

/** The add-in: its buttons, and its answers to the client's commands. */
export class Addin extends EventEmitter<ProgramEvents> implements Program {
  readonly state: AddinState = {
    title: deck.title,
    steps: stepsOfDeck(),
    edition: 0,
    ...{ linked: false, configindex: 0, canResume: false, settings: {} },
    ...{ slideIds: [], slide: 1, step: 0, display: 0, displays: 1 },
    ...{ assistant: { isAllowed: false, hasButtons: false }, textBoxes: [] },
  }
  showOrigin = (): { left?: number; top?: number } => ({})
  editView = () => ({})
  screens = () => []

  private readonly show: SlideShow
  private readonly questions: Questions
  private readonly openedAt = Date.now()
  private user: { text: string; cookie: string } | undefined
  private token = ''
  private helloReplies = 0
  /** The button that waits for the link, the sign-in or the lesson. */
  private onLinked: (() => void) | undefined
  private onSignedIn: (() => void) | undefined
  private onLesson: (() => void) | undefined

  constructor(
    private readonly pipe: PipeClient,
    private readonly client: ClientProcess,
    service: string,
    folder: string,
  ) {
    super()
    this.show = new SlideShow(this.state, pipe, folder, () => ({
      service,
      host: (findServer(this.state.configindex) ?? serverList[0]).domain,
      cookie: this.user?.cookie ?? '',
      token: this.token,
    }))
    this.questions = new Questions(this.state, pipe, () => this.emit('change'))
    const assistant = assistantSide(this, pipe)
    Object.assign(this.commands, assistant.commands)
    Object.assign(this.buttons, assistant.buttons)
    pipe.on('open', () => this.sayHello())
    pipe.on('close', () => void this.run(() => this.onClosed()))
    pipe.on('message', message => void this.run(() => this.commands[message.op]?.(message as never)))
  }

  get pictures(): string[][] {
    return deck.slides.map(({ pictures }) => pictures)
  }

  press(button: Button, options: ButtonOptions): Promise<void> {
    if (!Object.hasOwn(this.buttons, button)) throw new Error(`There is no button ${button}.`)
    this.state.error = undefined
    return this.run(() => this.buttons[button]!(options))
  }

  private async run(action: () => unknown): Promise<void> {
    try {
      const result = action()
      this.emit('change')
      await result
    } catch (error) {
      this.state.error = (error as Error).message
      console.error('add-in:', this.state.error)
      if (this.state.show?.stage === 'uploading') this.show.end()
    }
    this.emit('change')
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
    'use-display': ({ display = 0 }) => (this.state.display = display),
  }

  private readonly commands: Commands = {
    helloexe: reply => this.onHelloReply(reply),
    updateuser: ({ user }) => this.setUser(user),
    logincanceled: () => (this.onSignedIn = undefined),
    switchconfigindex: ({ configindex }) => (this.state.configindex = configindex),
    settingschange: ({ op: _op, ...settings }) => Object.assign(this.state.settings, settings),
    updatelesson: ({ lesson, haslessons }) => this.setLesson(lesson, haslessons),
    lessonfinished: () => this.setLesson(undefined),
    forcequit: () => this.setLesson(undefined),
    prestitle: () => this.pipe.send({ op: 'prestitle', title: deck.title }),

    tryfullscreen: ({ path }) => path === deck.path && !this.state.show && this.beginShow(),
    showpresasync: () => this.show.prepare(),
    startupload: () => this.show.prepare({ again: true }),
    tryshowpresentation: () => this.show.enter(),
    next: () => this.state.show && this.show.next(),
    prev: () => this.state.show && this.show.prev(),
    navtoslide: ({ to }) => this.state.show && this.show.goTo(to),
    endshow: ({ cleardataonly }) => (cleardataonly ? this.detachShow() : this.show.end()),

    onekeysetquestions: ({ hwnd }) => {
      this.state.questionWindow = hwnd
      this.emit('raise', hwnd)
    },
    closeonekeywnd: () => (this.state.questionWindow = undefined),
    onekeyrunparse: () => this.questions.parse(),
    onekeyrerun: () => this.questions.parse(),
    insertallquestions: ({ questions }) => {
      this.questions.insert(questions)
      this.show.forgetUpload()
    },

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
    const isRunning = this.state.show?.stage === 'running'
    this.helloReplies = 0
    this.pipe.send({
      op: 'helloexe',
      presinfos: [{ Name: deck.title, Path: deck.path, OpenAt: this.openedAt }],
      curpresname: deck.title,
      user: this.user?.text,
      ...(isRunning && position && { lessonid: position.lessonid, presentation: position.presentation }),
      ...(isRunning && position && { sid: position.slideid, si: this.state.slide }),
    })
  }

  /** The first reply is the main process's. Only the second tells that a page is listening. */
  private onHelloReply(reply: ToAddin<'helloexe'>): void {
    if (++this.helloReplies !== 2) return
    const { lang, shareddesktop, slidenavinterval, configindex = 0 } = reply
    const { state } = this
    Object.assign(state, { linked: true, configindex, settings: { lang, shareddesktop, slidenavinterval } })
    this.setUser(reply.user)
    if (this.client.startedAt) {
      this.pipe.send({ op: 'lumostarttime', startat: this.client.startedAt, readyat: Date.now() })
      this.client.startedAt = undefined
    }

    if (reply.lesson) this.setLesson(reply.lesson)
    else if (state.lessonId && state.show && this.user) this.resumeLesson()
    else this.setLesson(undefined, Boolean(state.lessonId))
    const { onLinked } = this
    this.onLinked = undefined
    onLinked?.()
  }

  private onClosed(): void {
    this.state.linked = false
    // A class is waiting for its slides.
    if (this.pipe.isWanted && this.state.show && this.state.lessonId) this.client.start('from=addin')
  }

  private whenLinked(action: () => void): void {
    if (this.state.linked) return action()
    this.onLinked = action
    if (!this.pipe.isOpen) this.client.start('from=addin')
  }

  // ── User and lesson

  private whenSignedIn(action: () => void): void {
    this.whenLinked(() => {
      if (this.user) return action()
      this.onSignedIn = action
      this.pipe.send({ op: 'login' })
    })
  }

  private setUser(text: string | undefined): void {
    const { id, name, cookie = '' } = JSON.parse(text ?? '{}') as { id?: Id; name?: string; cookie?: string }
    this.user = text ? { text, cookie } : undefined
    this.state.userName = name
    this.pipe.send({ op: 'prepassistantpermission', userid: id })
    const { onSignedIn } = this
    if (!text || !onSignedIn) return
    this.onSignedIn = undefined
    onSignedIn()
  }

  private setLesson(text: string | undefined, goesOn = false): void {
    if (!text) this.show.end()
    const { id, token = '' } = JSON.parse(text ?? '{}') as { id?: string; token?: string }
    this.token = token
    this.state.lessonId = id
    this.state.canResume = goesOn
    const { onLesson } = this
    this.onLesson = undefined
    if (id) onLesson?.()
  }

  private resumeLesson(): void {
    this.onLesson = () => this.beginShow()
    this.pipe.send({ op: 'resumelesson' })
  }

  private beginShow(): void {
    this.show.begin(this.showOrigin())
  }

  /** The show goes on without the class. */
  private detachShow(): void {
    this.state.canResume = true
    this.state.lessonId = undefined
  }
}
