/*
 * Turns button presses into messages for the client, and the client's macro calls into changes of
 * one shared state. Both sides run the same methods for the show and for editing, so the state
 * changes alike whoever asks. A show is begun, then ready once the presentation is reported, then
 * running, and slide changes are sent from that stage on. Edits go to the active presentation
 * first and then through onEdited, which brings the state in line and announces them. What the
 * lesson knows of each deck is kept as slide ids with revisions, from which additions, updates and
 * deletions are worked out.
 */
import type { FromMacAddin } from '@/shared/addin-messages'
import { ProblemType } from '@/shared/constants'
import { EventEmitter } from 'node:events'
import { mkdirSync } from 'node:fs'
import { basename, dirname, extname } from 'node:path'
import type { ClientProcess } from '../client-process'
import { deck } from '../deck/deck'
import type { AddinState, Button, ButtonOptions, ProgramEvents } from '../state'
import { assistantButtons, assistantMacros } from './assistant'
import { authoringMacros } from './authoring'
import { EndpointClient, type Command } from './endpoint-client'
import { MacPresentation, type MacDeckSlide } from './presentation'
import { questionMacros } from './questions'
import { uploadMacros } from './uploads'

/** PowerPoint on macOS and its add-in: the buttons, and the macros that the client calls. */
export class MacAddin extends EventEmitter<ProgramEvents> {
  /**
   * Carries traffic both ways: messages go out through post, and the commands given to it in the
   * constructor are called from outside.
   */
  readonly link: EndpointClient
  /**
   * Three copies of the deck are open from the start. Buttons name them by position, counted from
   * 1.
   */
  private readonly presentations: MacPresentation[]
  /** The active one, which the macros read and change. */
  presentation: MacPresentation
  /**
   * One object for the whole life of the add-in. The macros and buttons from other modules hold on
   * to it, so its fields may change but it is not replaced.
   */
  readonly state: AddinState
  showOrigin = () => ({})
  editView = () => ({})
  screens = () => []

  private readonly folder: string
  /**
   * Set while the client's window shows a problem, which makes a change of the selected slide
   * update or close that window.
   */
  private isEditingProblem = false
  /**
   * Each of these two holds one waiting action, so a second press replaces the first. They are
   * cleared before they run, which keeps an action from running twice.
   */
  private onLinked: (() => void) | undefined
  private onSignedIn: (() => void) | undefined

  constructor(
    { port, socket, folder }: { port: number; socket: string; folder: string },
    private readonly client: ClientProcess,
  ) {
    super()
    this.folder = folder
    this.presentations = [0, 1, 2].map(copy => new MacPresentation(folder, copy))
    this.presentation = this.presentations[0]!
    this.state = {
      title: deck.title,
      isMac: true,
      steps: [],
      edition: 0,
      ...{ linked: false, configindex: 0, canResume: false, settings: {} },
      ...{ slideIds: [], slide: 1, step: 0, display: 0, displays: 1 },
      ...{ assistant: { isAllowed: false, hasButtons: false }, textBoxes: [] },
    }
    // Fills in the slide ids and steps, so the presentation and the state have to exist by now.
    this.updateSlides()
    // The function takes the state, the post method and the presentation from this object at once,
    // so it has to follow their assignment.
    Object.assign(this.buttons, assistantButtons(this))
    // Where two groups define the same name, the later one wins.
    const commands = {
      ...this.macros,
      ...authoringMacros(this),
      ...assistantMacros(this),
      ...questionMacros(this),
      ...uploadMacros(this),
    }
    // Wraps each macro so that listeners hear of a change once it has finished, after any waiting.
    // A macro that throws passes its error on without that event.
    const observed = Object.entries(commands).map(([name, command]): [string, Command] => [
      name,
      async parameters => {
        const result = await command(parameters)
        this.emit('change')
        return result
      },
    ])
    // The socket needs its folder before it can listen. A folder created here is open to its owner
    // alone.
    mkdirSync(dirname(socket), { recursive: true, mode: 0o700 })
    this.link = new EndpointClient(port, socket, Object.fromEntries(observed))
    // These functions look up their values at each call, so they follow a change of the active
    // presentation or of the show.
    this.link.activePath = () => this.presentation.path
    this.link.hasShow = () => Boolean(this.state.show)
    this.link.paths = () => this.presentations.map(({ path }) => path)
    // Edges become a position and a size: left 100 and right 900 give a width of 800.
    this.link.onBounds = ([left, top, right, bottom]) =>
      this.emit('place', { left, top, width: right - left, height: bottom - top })
  }

  /**
   * Messages given in one call arrive in that order, after those of earlier calls.
   */
  readonly post = (...messages: FromMacAddin[]): Promise<void> => this.link.send(...messages)

  pictures(): string[][] {
    return this.presentation.slides.map(({ pictures }) => pictures)
  }

  /**
   * Slides are counted from 1 in the state and from 0 in the list. The number has to be within the
   * deck, which updateSlides and goTo see to.
   */
  get currentSlide(): MacDeckSlide {
    return this.presentation.slides[this.state.slide - 1]!
  }

  start(): void {
    void this.link.greet({ op: 'helloexe' })
  }

  /**
   * Clears the last error, switches the presentation if one is named, and runs the button to its
   * end before it emits the change. A position past the last open presentation opens a new one: 4
   * does so while three are open.
   */
  async press(button: Button, options: ButtonOptions): Promise<void> {
    if (!Object.hasOwn(this.buttons, button)) throw new Error(`There is no button ${button}.`)
    this.state.error = undefined
    if (options.presentation) this.activate(this.presentations[options.presentation - 1] ?? this.openNew())
    await this.buttons[button]!(options)
    this.emit('change')
  }

  /** The user opens a file with the program. Each is a copy of the deck. A show stays in front of it. */
  openPath(path: string): void {
    const presentation = this.presentations.find(one => one.path === path) ?? this.openNew(path)
    if (!this.state.show) this.activate(presentation)
  }

  /** By default it has not been saved yet. */
  private openNew(path = `演示文稿${this.presentations.length}`): MacPresentation {
    // The count before the push serves as the copy's number, so the first one opened after the
    // initial 0, 1 and 2 gets 3.
    const presentation = new MacPresentation(this.folder, this.presentations.length)
    presentation.path = path
    // The title is the file's name without its ending: "Waves.pptx" becomes "Waves".
    presentation.title = basename(path, extname(path))
    this.presentations.push(presentation)
    void this.post({ op: 'presentationopened', path: presentation.path, name: presentation.title })
    return presentation
  }

  /** Its window comes to the front. */
  private activate(presentation: MacPresentation): void {
    // The old presentation remembers its slide, for when it comes back. Emptying the ids keeps
    // updateSlides from looking for the old deck's slide in the new one, so the remembered number
    // counts.
    this.presentation.slide = this.state.slide
    this.presentation = presentation
    Object.assign(this.state, { title: presentation.title, slideIds: [], slide: presentation.slide, step: 0 })
    this.updateSlides()
  }

  /**
   * Positions in these handlers count from 1 and default to the current slide or the one after it.
   * Those that edit slides end with onEdited, without which the state would keep old ids and
   * steps.
   */
  private readonly buttons: { [B in Button]?: (options: ButtonOptions) => unknown } = {
    'start-lesson': () =>
      this.whenSignedIn(() => {
        // With a lesson under way the show begins at once. Without one the client is asked for a
        // new lesson.
        const { title, path } = this.presentation
        if (this.state.lessonId) this.beginShow()
        else void this.post({ op: 'newlesson', title, path })
      }),
    'end-lesson': () => this.post({ op: 'endlesson' }),
    'sign-in': () => this.whenSignedIn(() => {}),
    'sign-out': () => this.post({ op: 'logoff' }),
    'switch-server': ({ configindex }) => this.post({ op: 'switchconfigindex', configindex }),
    settings: () => this.post({ op: 'settings' }),
    feedback: () => this.post({ op: 'feedback' }),
    about: () => this.post({ op: 'aboutus' }),

    'start-show': () => this.beginShow(),
    'enter-show': () => this.enterShow(),
    next: () => this.next(),
    prev: () => this.prev(),
    'go-to': ({ to = 1 }) => this.goTo(to),
    'end-show': () => this.endShow(),

    'insert-slide': ({ to = this.state.slide + 1 }) => {
      this.presentation.insert(to)
      this.onEdited()
    },
    'delete-slide': ({ to = this.state.slide }) => {
      this.presentation.delete(to)
      this.onEdited()
    },
    'move-slide': ({ from = this.state.slide, to = 1 }) => {
      const { slides } = this.presentation
      // The slide is taken out before it is put back, so the target is its final place: moving 1
      // to 3 in A, B, C, D gives B, C, A, D.
      slides.splice(to - 1, 0, ...slides.splice(from - 1, 1))
      this.onEdited()
    },
    'duplicate-slide': ({ to = this.state.slide }) => {
      this.presentation.duplicate(to)
      this.onEdited()
    },
    'change-slide': ({ to = this.state.slide, title = '' }) => {
      this.presentation.rewrite(to, title)
      this.onEdited()
    },
    'paste-slide': ({ of = 1, from = 1, to = this.state.slide + 1 }) => {
      this.presentation.paste(this.presentations[of - 1]!.slides[from - 1]!, to)
      this.onEdited()
    },
    'undo-delete': () => {
      this.presentation.undoDelete()
      this.onEdited()
    },
    'save-as': ({ title = this.presentation.title }) => {
      this.presentation.saveAs(title)
      this.state.title = this.presentation.title
    },
    'edit-problem': () => this.editProblem(true),
    library: () => this.post({ op: 'problib' }),
    courses: () => {
      this.isEditingProblem = false // the same window shows them
      return this.post({ op: 'moocchooser' })
    },
    'web-video': () => this.post({ op: 'insertwebvideo' }),
    'upload-deck': () => this.post({ op: 'uploadconfirm', path: this.presentation.path }),
    'upload-paper': () => this.post({ op: 'uploadconfirm', path: this.presentation.path, ispaper: 1 }),
    account: () => this.post({ op: 'userprofile' }),
    questions: () => this.post({ op: 'onekeysetquestions', path: this.presentation.path }),
    // Works as a switch: a second press brings the window back.
    minimize: () =>
      (this.link.window = { collapsed: !this.link.window.collapsed, name: `${deck.title}.pptx` }),
    freeze: ({ milliseconds = 30_000 }) => this.link.freeze(milliseconds),
  }

  /**
   * Parameters come as unknown values, so each macro converts what it uses. Answers go out as
   * messages of their own, not as the macro's result.
   */
  private readonly macros: Record<string, Command> = {
    // The link is marked first and the waiting action runs last, so that it finds the link, the
    // user and the lesson in place when it checks them.
    HelloEXE: ([configindex, lang, , user, lesson]) => {
      this.state.linked = true
      this.state.configindex = Number(configindex)
      this.state.settings.lang = String(lang)
      this.setUser(String(user))
      this.setLesson(String(lesson))
      const { title, path } = this.presentation
      const presinfos = [{ Name: `${title}.pptx`, Path: path, OpenAt: Math.round(Date.now() / 1000) }]
      void this.post({ op: 'presinfos', presinfos })
      const { onLinked } = this
      this.onLinked = undefined
      onLinked?.()
    },
    Xintiao: () => void this.post({ op: 'xintiao' }),
    UpdateUser: ([user = '']) => this.setUser(String(user)),
    UpdateLang: ([lang]) => (this.state.settings.lang = String(lang)),
    SwitchConfigIndex: ([configindex]) => (this.state.configindex = Number(configindex)),
    UpdateLesson: ([lesson = '']) => this.setLesson(String(lesson)),
    CloseConnection: () => (this.state.linked = false),

    // An unknown path, or a show that is already on, leaves everything as it is.
    TryFullScreen: ([path]) => {
      const named = this.presentations.find(one => one.path === path)
      if (!named || this.state.show) return
      this.activate(named)
      this.beginShow()
    },
    ShowPresAsync: () => this.reportPresentation(),
    TryShowPresentation: () => this.enterShow(),
    NextView: () => this.next(),
    PreviousView: () => this.prev(),
    NavToSlide: ([to]) => this.goTo(Number(to)),
    EndShow: () => this.endShow(),
    // Answers while the black page after the last slide is showing, and otherwise stays silent.
    CheckBlackPage: () => this.state.show?.isBlack && void this.post({ op: 'blackpage' }),

    UpdateSlide: ([slideindex]) => {
      const slide = this.presentation.slides[Number(slideindex) - 1]
      if (!slide) return
      const coverlocalpath = this.presentation.export(slide)
      void this.post({ op: 'updateslide', slideindex: Number(slideindex), coverlocalpath })
    },
    // Compares the known ids with those still in the deck. The missing ones are forgotten here, so
    // each deletion is reported once. The list is left out if there is none.
    CheckDeletedSlides: () => {
      const { known, slides: now } = this.presentation
      const slides = [...known.keys()].filter(id => !now.some(slide => slide.id === id))
      for (const id of slides) known.delete(id)
      void this.post({ op: 'delete', ...(slides.length > 0 && { slides }) })
    },
    // An unknown id is an addition, an equal revision means no change, and a different one is an
    // update. The revision is then stored, so asking again without an edit gives 'same'.
    CheckSlideChange: ([number]) => {
      const { known, slides } = this.presentation
      const slide = slides[Number(number) - 1]
      if (!slide) return
      const revision = known.get(slide.id)
      const type = revision === undefined ? 'add' : revision === slide.revision ? 'same' : 'update'
      known.set(slide.id, slide.revision)
      const { coverLocalPath: _, ...report } = this.presentation.report(slide)
      void this.post({ op: 'slidechange', type, slide: JSON.stringify(report), si: Number(number) })
    },
    GetCurrPresSlides: () =>
      void this.post({ op: 'currpresslides', slides: this.presentation.slides.map(({ id }) => id) }),
  }

  // ── Link, user and lesson

  private whenSignedIn(action: () => void): void {
    // Goes through up to two waits. Without a link it starts the client and comes back here once
    // linked. Without a user it asks for a login and leaves the action to setUser.
    if (!this.state.linked) {
      this.onLinked = () => this.whenSignedIn(action)
      this.client.start('from=macAddin')
    } else if (this.state.userName) {
      action()
    } else {
      this.onSignedIn = action
      void this.post({ op: 'login' })
    }
  }

  /**
   * An empty text means that nobody is signed in: the name is cleared, and a waiting action stays
   * until a user arrives.
   */
  private setUser(text: string): void {
    const { id, name } = JSON.parse(text || '{}') as { id?: number; name?: string }
    this.state.userName = name
    if (id) void this.post({ op: 'prepassistantpermission', userid: id })
    const { onSignedIn } = this
    if (!text || !onSignedIn) return
    this.onSignedIn = undefined
    onSignedIn()
  }

  private setLesson(text: string): void {
    const before = this.state.lessonId
    this.state.lessonId = text ? String((JSON.parse(text) as { id: unknown }).id) : undefined
    // A show that the teacher has started before the lesson is joined to it.
    if (text && this.state.lessonId !== before && this.state.show) this.beginShow()
    // Without a lesson no deck counts as reported, so later edits are not announced.
    if (!text) for (const { known } of this.presentations) known.clear()
  }

  // ── The slide show

  private updateSlides(): void {
    // The current slide's id is read before the list of ids is replaced, since it is needed to
    // find the slide again. If slide 3 has moved to the front, the selection becomes 1. If the
    // last of five is gone, it becomes 4.
    const { slides } = this.presentation
    const { state } = this
    const current = state.slideIds[state.slide - 1]
    // The first picture is the slide before its first step, so three pictures make two steps.
    state.steps = slides.map(({ pictures }) => pictures.length - 1)
    state.slideIds = slides.map(({ id }) => String(id))
    state.edition++
    // The current slide may have moved, or be gone.
    state.slide = state.slideIds.indexOf(current!) + 1 || Math.min(state.slide, slides.length)
  }

  /**
   * Starts anew even if a show is on, which sets its stage back to 'begun'. The client is told if
   * there is a lesson.
   */
  private beginShow(): void {
    this.state.show = { stage: 'begun', isBlack: false }
    if (this.state.lessonId) void this.post({ op: 'beginslideshow' })
  }

  private reportPresentation(): void {
    const { title, slides, known } = this.presentation
    if (this.state.show) this.state.show.stage = 'ready'
    // From here on the lesson knows these slides: CheckSlideChange compares with these revisions,
    // and onEdited starts to announce edits.
    for (const { id, revision } of slides) known.set(id, revision)
    const { width, height } = deck
    const report = { title, width, height, slides: slides.map(slide => this.presentation.report(slide)) }
    void this.post({ op: 'showpresasync', presentation: JSON.stringify(report) })
  }

  /**
   * A slide without steps gives -1 as its step, while one with two steps starts at step 0 of 2.
   */
  private get position() {
    const { slide, step, steps } = this.state
    const total = steps[slide - 1]!
    return { pptsid: this.currentSlide.id, step: total ? step : -1, total }
  }

  private enterShow(): void {
    const { show, slide, lessonId } = this.state
    if (!show) return
    // This stage is what lets goTo send slide changes, so moves before it change the state in
    // silence.
    show.stage = 'running'
    void this.post({
      op: 'showpresentation',
      ...(lessonId && { lessonid: lessonId }),
      ...this.position,
      slideindex: slide,
      clientVersion: '16.78',
    })
  }

  /**
   * Goes through the steps, then to the next slide, and after the last one to the black page.
   * Another call there ends the show. Without a show the last slide is the end.
   */
  private next(): void {
    const { show, slide, step, steps } = this.state
    if (show?.isBlack) this.endShow()
    else if (step < steps[slide - 1]!) this.goTo(slide, step + 1)
    else if (slide < steps.length) this.goTo(slide + 1)
    else if (show) show.isBlack = true
  }

  /**
   * From the black page it returns to the slide and step that were left. Otherwise it goes a step
   * back, or to the slide before with all of its steps shown.
   */
  private prev(): void {
    const { show, slide, step, steps } = this.state
    if (show?.isBlack) this.goTo(slide, step)
    else if (step > 0) this.goTo(slide, step - 1)
    else if (slide > 1) this.goTo(slide - 1, steps[slide - 2])
  }

  /**
   * A slide outside the deck is ignored. The step is taken as it is, so callers have to keep it
   * within the slide's steps.
   */
  private goTo(to: number, step = 0): void {
    if (!this.presentation.slides[to - 1]) return
    Object.assign(this.state, { slide: to, step })
    const { show } = this.state
    if (!show) return this.followSelection()
    show.isBlack = false
    if (show.stage !== 'running') return
    // The position is read after the state has changed, so the message describes the new slide.
    const message = { op: 'slidenav', ...this.position, to } as const
    void this.post({ ...message, im: true })
  }

  private endShow(): void {
    const { show } = this.state
    // The show is removed first, and the message goes out if there was one, so a second call sends
    // nothing.
    this.state.show = undefined
    if (show) void this.post({ op: 'showfinished' })
  }

  // ── Editing

  /** Tells a lesson that has these slides. */
  onEdited(): void {
    // Comes first even without a lesson, since an edit may have moved or removed the current
    // slide.
    this.updateSlides()
    if (this.presentation.known.size === 0) return
    void this.post({ op: 'prestotal', total: this.presentation.slides.length }, { op: 'startupdatechanges' })
  }

  /** The client's problem editor shows the selected slide's problem, and closes at a slide without one. */
  private followSelection(): void {
    // Moving to another problem refreshes the open editor without the aggressive flag, which the
    // button and EditProblem set.
    if (!this.isEditingProblem) return
    if (this.currentSlide.problem) return this.editProblem(false)
    this.isEditingProblem = false
    void this.post({ op: 'closeproblem' })
  }

  editProblem(aggressive: boolean): void {
    const { problem } = this.currentSlide
    if (!problem) return
    this.isEditingProblem = true
    // The record holds the type by name, and the message needs the value that ProblemType has for
    // it.
    const problemType = ProblemType[problem.type as keyof typeof ProblemType]
    void this.post({
      ...{ op: 'editproblem', aggressive },
      problem: JSON.stringify({ ...problem, problemType }),
    })
  }

  /**
   * Both go in one call, so that the presentation is reported closed before the connection is.
   */
  goodbye = (): Promise<void> =>
    this.post(
      { op: 'presentationclosed', path: this.presentation.path, presremain: 0 },
      { op: 'closeconnection' },
    )
}
