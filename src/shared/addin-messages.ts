/**
 * Every message of the presentation add-in by its `op`, one table for each direction and platform. A new message
 * is a line here. Messages can hold tokens: never log one whole. Slides are counted from 1.
 */
import type { Id } from './records/id'
import type { MacSlide, UploadToken } from './records/addin'
import type { Presentation } from './records/presentation'
import type { CoursewareProgress, InsertionReport } from './records/questions'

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

/** `action` repeats the request's. */
interface SelectedTexts {
  action: string
  texts?: string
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
  endlesson: { isUncertain?: boolean }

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
  textsofselectedshapes: SelectedTexts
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
  /** The assistant's window has opened, or closed. */
  prepassistantwnd: { hwnd: Handle }
  closeprepassistantwnd: { hwnd?: Handle }
  /** Asks for the displays as the add-in sees them. */
  allscreensbounds: object
  /** Places the presentation's window, in physical pixels. */
  setpptwndpos: { left: number; top: number; width: number; height: number }
  /** Asks for the text of the selected shapes. */
  textsofselectedshapes: { action: string }
  /** HTML whose elements carry all their styles, with paths of files for pictures. */
  inserttextbox: { text: string }
}

/** JSON text of a record of its own. */
type JsonText = string

/** Which media file of a course the add-in asks about. */
interface CourseMedia {
  videoId: Id
  fileType: number
}

/** What the add-in on macOS sends, and what the main process tells the windows on its behalf. */
interface ReceivedOnMac {
  // Connection
  helloexe: { wait?: number }
  /** Heartbeat. */
  xintiao: object
  closeconnection: object
  log: { data?: unknown }
  addinreport: FromAddin<'addinreport'>

  // Account and server
  login: object
  logoff: object
  relogin: object
  switchconfigindex: { configindex?: number }

  // Windows of the client
  settings: object
  feedback: object
  aboutus: object
  announcement: object
  webpaper: object
  userprofile: object

  // Presentations
  presinfos: { presinfos?: { Name: string; Path: string; OpenAt: number }[] }
  presentationopened: { path?: string; name?: string }
  /** `presremain`: how many are still open. */
  presentationclosed: { path: string; presremain?: number }

  // Lesson and slide show
  newlesson: { title?: string; path?: string }
  /** `isUncertain`: the program of another system user may have sent it. */
  endlesson: { isUncertain?: boolean }
  beginslideshow: object
  /** JSON text of a `MacPresentation`. */
  showpresasync: { presentation: JsonText }
  showpresentation: {
    lessonid?: Id
    /** The presentation program's id of the slide. */
    pptsid?: Id
    slideindex: number
    step?: number
    total?: number
    clientVersion?: string
  }
  slidenav: { pptsid?: Id; to: number; step?: number; total?: number; im?: boolean }
  blackpage: object
  showfinished: object
  showpresfailed: { isfinal?: boolean; isreadonly?: boolean }

  // Slides that were exported or have changed. `slides` are the presentation program's ids.
  updateslide: { slideindex: number; coverlocalpath?: string }
  prestotal: { total?: number }
  startupdatechanges: object
  delete: { slides?: Id[] }
  /** `slide`: a `MacSlide` or its JSON text. */
  slidechange: { type?: string; slide?: MacSlide | JsonText; si: number }
  currpresslides: { slides?: Id[] }

  // Problems, videos and the exercise library
  /** `problem`: JSON text of an `AddinProblem`. */
  editproblem: { problem?: JsonText; aggressive?: boolean | number }
  closeproblem: object
  enableinsert: object
  disableinsert: object
  insertwebvideo: object
  moocchooser: object
  tryshowmoocmenu: CourseMedia
  moocpreview: CourseMedia
  closemoocpreview: object
  problib: object
  closeproblib: object
  /** Without a `code` it has succeeded too. */
  insertprobresult: { code?: number; slideid?: Id }

  // Upload of a deck or a paper
  uploadconfirm: { ispaper?: boolean | number; path: string; clientVersion?: string }
  uploadprogress: { state?: number; failedmsg?: string }
  uploadcollection: { cards: JsonText }
  uploadcollection_slides: { cards: JsonText }
  uploadcollection_slide: { slide: JsonText }
  uploadpaper: { paper: JsonText }
  uploadpaper_slides: { paper: JsonText }
  uploadpaper_slide: { slide: JsonText }

  // AI windows. Those with open fields are passed on whole.
  onekeysetquestions: { path?: string }
  onekeyrunparse_slides: { cards: JsonText }
  onekeyrunparse_slide: { slide: JsonText }
  onekeyprogress: CoursewareProgress
  insertquesresult: InsertionReport
  prepassistantpermission: { userid?: Id }
  prepassistantwnd: { prespath?: string; presname?: string; ppthwnd?: Handle }
  textsofselectedshapes: SelectedTexts
  prepassistantbtns: Received['prepassistantbtns'] & { prespath?: string; presname?: string }
  inserttextbox: { completed?: boolean }

  // From the main process to the windows
  hello: { curpresname?: string }
  /** Asks the teacher whether to install the add-in. */
  install: object
  /** The presentation program is missing (-1) or too old. */
  version: { version: number | string }
  installfailed: object
  /** macOS doesn't let the client control the presentation program, or read the pictures that it exports. */
  permissionrefused: { permission: 'automation' | 'pictures' }
  /** The presentation program has refused what the lesson needs several times, and is asked again. */
  powerpointbusy: object
  presentationcreated: object
  presentationupdated: object
  /** Another presentation is showing that was uploaded before. */
  switchpresentation: { pptSlideId: Id; coverLocalPath?: string; title?: string }
  presadd: object
  presupdate: object
}

/** A number or flag from a form may travel as text. */
type FormNumber = number | string

/** What `sendMacAddinMsg` sends: commands to the main process, and what it turns into macros. */
interface SentOnMac {
  // To the main process
  install: object
  uninstall: object
  /** Credentials for the lesson's slides, and those for decks and papers. */
  uptoken: { data: UploadToken }
  uptoken2: { uploadConfig: UploadToken }
  /** Deletes the exported pictures of the lesson, the deck or the paper. */
  clearlocalfiles: { type: 'lesson' | 'cards' | 'paper' }

  // Account and settings
  hello: AddinSettings & {
    role: 'desktop'
    configindex: number
    indexesstr: string
    user?: JsonText
    lesson?: JsonText
  }
  /** `user` is absent after sign-out. */
  updateuser: { user?: JsonText }
  switchconfigindex: { configindex: number; indexesstr: string }

  // Slide show
  tryfullscreen: { path: string }
  checkblackpage: object
  /** Has the slides compared with those that the add-in reported before. */
  startcheckslidechange: { index: number }
  /** Gives the keyboard back to the presentation program. */
  returnactivate: object

  // Problem editor. Blanks and their answers are counted from 1.
  addbullet: object
  setscore: { score: FormNumber }
  sethalfscore: { score: FormNumber }
  setanswer: { answer: string }
  setremark: { remark?: string; hasRemark: boolean }
  setpollingcount: { count: FormNumber }
  setpollinganonymous: { anonymous: boolean }
  addblank: object
  setblankscore: { blankNum: number; score: FormNumber }
  setblankanswer: { blankNum: number; answerNum: number; answer: string }
  deleteblankanswer: { blankNum: number; answerNum: number }
  setcasesensitive: { blankNum: number; caseSensitive: boolean }
  setfuzzymatch: { blankNum: number; fuzzyMatch: boolean }
  setorderinsensitive: { orderInsensitive: boolean }
  setproblem: { problem: JsonText }
  switchproblemtype: { type: string }
  setvoiceallowed: { voiceAllowed: boolean }

  // What is put on slides
  insertmooc: { id: Id; type: number; title: string }
  deletemooc: { id: Id }
  insetwebvideo: { videoTag: string; videoUrl: string }
  insertprob: { problem: JsonText; opid: number; from: number }
  editproblem: { slideid: Id }

  // Upload of a deck or a paper
  uploadcollection: { path: string }
  uploadpaper: { path: string }
}

type Messages<Table> = { [Op in keyof Table]: { op: Op } & Table[Op] }

/** Each is any message of its direction, or the one of a given op. */
export type FromAddin<Op extends keyof Received = keyof Received> = Messages<Received>[Op]
export type ToAddin<Op extends keyof Sent = keyof Sent> = Messages<Sent>[Op]
export type FromMacAddin<Op extends keyof ReceivedOnMac = keyof ReceivedOnMac> = Messages<ReceivedOnMac>[Op]
export type ToMacAddin<Op extends keyof SentOnMac = keyof SentOnMac> = Messages<SentOnMac>[Op]

/** Any message from or for the add-in. */
export type AddinMessage = FromAddin | ToAddin | FromMacAddin | ToMacAddin
