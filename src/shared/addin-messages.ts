/**
 * Every message of the presentation add-in by its `op`, one table for each direction and platform. A new message
 * is a line here. Messages can hold tokens: never log one whole. Slides are counted from 1.
 */
import type { Id } from './records/id'
import type { Presentation } from './records/presentation'
import type { CoursewareProgress } from './records/questions'

/** A native window handle as an unsigned 32-bit number. */
type Handle = number

interface InLesson {
  lessonid: Id
}

/** The running slide show; the fields are absent outside a lesson. */
interface CurrentShow {
  lessonid?: Id
  presentation?: Id
}

/** The add-in's own record of a presentation. */
export interface ExePresentation extends Presentation {
  presentationId?: Id
  clientVersion?: string
}

interface PresentationChange extends InLesson {
  presentation: ExePresentation
  /** All slides are uploaded. */
  datacompleted: boolean
}

/** In physical pixels. */
interface Edges {
  left: number
  top: number
  right: number
  bottom: number
}

interface AddinHello {
  /** The open presentations. */
  presinfos?: { Name: string; Path: string; OpenAt: number }[]
  curpresname?: string
  configindex?: number
  /** JSON text of the user that the add-in knows. */
  user?: string
  /** The slide show that is running: its lesson, presentation, slide id and slide number. */
  lessonid?: Id
  presentation?: Id
  sid?: Id
  si?: number
}

/** Settings under their `normalSet` names in lower case. */
interface AddinSettings {
  lang?: 'zh-CN' | 'en-US'
  shareddesktop?: boolean
  slidenavinterval?: number
  slidewforexport?: number
}

interface ClientHello extends AddinHello, AddinSettings {
  role: 'exe'
  /** The indexes of all editions, joined by "|". */
  indexesstr: string
  hwndmain?: Handle | null
  hwndexe?: Handle | null
  token?: string
  /** JSON text of `{ id, token, classroomId }`. */
  lesson?: string
}

/** What the add-in on Windows sends. */
interface Received {
  // Connection
  /** Windows receive it with the fields of the main process's reply added. */
  helloexe: Partial<ClientHello>
  /** Heartbeat, echoed by the main process. */
  xintiao: object
  closeconnection: object
  lumostarttime: { startat?: number; readyat?: number }
  addinreport: {
    client?: string
    button?: string
    name?: string
    clientVersion?: string
    presentationId?: Id
  }

  // Account and server
  login: object
  logoff: object
  relogin: object
  switchconfigindex: { configindex?: number }

  // Windows
  requestmainwnd: object
  resetwndpos: { left: number; top: number; width: number; height: number }
  activate: object
  activated: object
  aboutus: object
  feedback: object
  settings: object

  // Lesson
  newlesson: { title?: string; path?: string }
  resumelesson: object
  endlesson: object

  // Presentations
  presentationopened: { path?: string; name?: string }
  presentationclosed: { path: string }
  prestitle: { title?: string }
  presentationcreated: PresentationChange
  presentationupdated: PresentationChange
  renewpresconfirm: object
  slidesupdated: { slides: { slideId: Id; cover: string }[] }
  preschanged: InLesson & { presentationid: Id }

  // Slide show
  /** `left` and `top`: the origin of another display. `sv` asks for the shared-desktop dialog. */
  beginslideshow: { left?: number; top?: number; sv?: boolean }
  showpresasync: { presentation?: ExePresentation }
  showpresentation: InLesson & {
    presentation: Id
    title: string
    slideindex: number
    slideid: Id
    step: number
    total: number
    /** The file to upload as the original. */
    preslocalpath?: string
  }
  slidenav: InLesson & {
    presentation?: Id
    to: number
    slideid?: Id
    step?: number
    total: number
    im: boolean
  }
  /** The black page after the last slide. */
  blackpage: object
  showfinished: InLesson & { presentation: Id }
  showpresfailed: { isfinal?: boolean; isreadonly?: boolean }
  videostatuschanged: { status?: string; [field: string]: unknown }

  // AI windows. Those with open fields are passed on whole.
  onekeysetquestions: { action: 'show' | 'update'; path?: string; cards?: string }
  onekeychangequestion: object
  onekeyprogress: CoursewareProgress
  onekeyrerun: object
  closeonekeywnd: { hwnd?: Handle; stoptasks?: boolean }
  prepassistantpermission: { userid?: Id }
  textsofselectedshapes: { [field: string]: unknown }
  prepassistantwnd: {
    prespath?: string
    presname?: string
    ppthwnd?: Handle
    winleft?: number
    wintop?: number
    winright?: number
    winbottom?: number
  }
  closeprepassistantwnd: { hwnd?: Handle }
  /** The edges are those of the selected shapes. */
  prepassistantbtns: { action: 'hide' } | ({ action: 'show' } & Edges)
  allscreensbounds: { screens?: { primary: boolean; bounds: Edges }[] }
  inserttextbox: { completed?: boolean }
}

/** What `sendAddinMsg` sends. On macOS the main process turns a few of them into macros. */
interface Sent {
  // Connection
  helloexe: ClientHello
  xintiao: object

  // Account and server
  login: { hwnd: Handle | null }
  logincanceled: object
  /** `user` is JSON text of the user with the session `cookie`; absent after sign-out. */
  updateuser: { role: 'exe'; user?: string }
  switchconfigindex: { configindex: number; indexesstr: string }
  settingschange: AddinSettings

  // Windows
  requestmainwnd: { hwndmain: Handle | null }
  settopwnd: { hwnd: Handle | null }
  activate: { active: boolean }

  // Lesson
  newlesson: { hwnd: Handle | null }
  /** With `haslessons` alone: the teacher has left a lesson that goes on. */
  updatelesson: { role: 'exe'; lessonid?: Id; token?: string; lesson?: string; haslessons?: boolean }
  lessonfinished: InLesson
  forcequit: Partial<InLesson>

  // Presentations
  prestitle: object
  startupload: object

  // Slide show
  tryfullscreen: { path: string }
  tryshowpresentation: { lessonId?: Id }
  /** The waiting room is in front of the show. */
  lumopadactive: { active: boolean }
  showpresasync: { hwndExe: Handle | null }
  next: CurrentShow & { msgid: 1 }
  prev: CurrentShow & { msgid: 2 }
  /** The lesson socket's messages, unchanged. */
  navtoslide: CurrentShow & { to: number }
  videocontrol: { pptshapeid?: Id; [field: string]: unknown }
  endshow: CurrentShow & { cleardataonly?: boolean }

  // AI windows
  onekeysetquestions: { hwnd: Handle }
  onekeyrunparse: object
  onekeyrerun: object
  /** JSON text of `InsertedQuestion[]`. */
  insertallquestions: { questions: string }
  closeonekeywnd: { hwnd?: Handle }
  prepassistantpermission: { userid?: Id; permission: boolean; showbtns: boolean }
  prepassistant_showbtns: { expand: boolean }
}

/** What the add-in on macOS sends. */
interface ReceivedOnMac {
  helloexe: object
  login: object
  newlesson: { title?: string; path?: string }

  // Pages beside the presentation
  /** `problem` is JSON text of the slide's `AddinProblem`. */
  editproblem: { problem?: string; aggressive?: boolean | number }
  closeproblem: object
  /** A blank can be added now, or no longer. */
  enableinsert: object
  disableinsert: object
  problib: object
  closeproblib: object
  /** Without a `code` the problem was inserted, as with 0. */
  insertprobresult: { code?: number; slideid?: Id }
  insertwebvideo: object
  moocchooser: object
  moocpreview: { videoId: Id; fileType: number }
  tryshowmoocmenu: { videoId: Id; fileType: number }
  closemoocpreview: object
  uploadconfirm: { path: string; ispaper?: number | boolean; clientVersion?: string }
  userprofile: object
}

/** As typed by the teacher, or a number. */
type Points = number | string

/** What `sendMacAddinMsg` sends. */
interface SentOnMac {
  install: object
  uninstall: object
  updateuser: { user?: string }
  tryfullscreen: { path: string }

  // Problem editor, for the problem of the current slide. Blanks and answers are counted from 1.
  returnactivate: object
  switchproblemtype: { type: string }
  setscore: { score: Points }
  sethalfscore: { score: number }
  setanswer: { answer: string }
  setremark: { remark: string; hasRemark: boolean }
  addbullet: object
  setpollingcount: { count: number }
  setpollinganonymous: { anonymous: boolean }
  setvoiceallowed: { voiceAllowed: boolean }
  addblank: object
  setblankscore: { blankNum: number; score: Points }
  setcasesensitive: { blankNum: number; caseSensitive: boolean }
  setfuzzymatch: { blankNum: number; fuzzyMatch: boolean }
  setblankanswer: { blankNum: number; answerNum: number; answer: string }
  deleteblankanswer: { blankNum: number; answerNum: number }
  setorderinsensitive: { orderInsensitive: boolean }
  /** JSON text of a `SavedProblem`. */
  setproblem: { problem: string }

  // Exercise library
  /** `problem` is JSON text, `opid` the current time. */
  insertprob: { opid: number; problem: string; from: 3 }
  editproblem: { slideid: Id }
}

type Messages<Table> = { [Op in keyof Table]: { op: Op } & Table[Op] }

/** Each is any message of its direction, or the one of a given op. */
export type FromAddin<Op extends keyof Received = keyof Received> = Messages<Received>[Op]
export type ToAddin<Op extends keyof Sent = keyof Sent> = Messages<Sent>[Op]
export type FromMacAddin<Op extends keyof ReceivedOnMac = keyof ReceivedOnMac> = Messages<ReceivedOnMac>[Op]
export type ToMacAddin<Op extends keyof SentOnMac = keyof SentOnMac> = Messages<SentOnMac>[Op]

/** Any message from or for the add-in. */
export type AddinMessage = FromAddin | ToAddin | FromMacAddin | ToMacAddin
