/**
 * Every message of the lesson socket by its `op`, for the client and the stand-in service. A new message is a
 * line here; senders and receivers are then checked against it. Ids are sent as the service gave them. Slides
 * are counted from 1.
 */
import type { Id } from './records/id'
import type { StrokePoint } from './records/board'
import type { TimelineEntry } from './records/timeline'

interface InLesson {
  lessonid: Id
}

/** Most senders put the current time in milliseconds, a few a word of their own. */
interface Marked extends InLesson {
  msgid: number | string
}

interface PresentationChange extends InLesson {
  presentation: Id
  /** All slides are there. */
  datacompleted: boolean
  clone: false
}

interface BoardChange extends InLesson {
  boardid: Id
  localdt: number
}

/** A line of the students' timeline: the sentence they read, and when it happened. */
interface TimelineEvent {
  event: TimelineEntry<'event'>
}

/** How the QR code stands on the class screen: 1 small, 2 big, 99 full screen, 0 hidden; 101 and 102 as asked. */
type QrDisplay = number

/** What clients send. */
interface Sent {
  // Connection
  hello: {
    userid: Id
    /** "addin" presents the lesson, "student" watches it. */
    role: 'addin' | 'student'
    /** The check-in's lesson token. */
    auth: string
    version: number
    lessonid?: Id
    call?: -1
    /** The lesson has yet to be announced. */
    wakelesson?: true
  }
  /** Who presents the lesson? */
  detectlesson: InLesson
  xintiao: InLesson
  wakelesson: InLesson & { title: string; clone: false }
  /** Asks whoever presents the lesson to hand it over. */
  deprive: InLesson & { role: 'addin'; name: string }
  depriveaction: InLesson & { role: 'addin'; userid: Id; action: 'self' | 'agree' | 'reject' }
  fetchtimeline: InLesson & { msgid: number }
  lessonfinished: InLesson

  // Slides
  presentationcreated: PresentationChange
  presentationupdated: PresentationChange
  showpresentation: InLesson & {
    presentation: Id
    title: string
    slideindex: number
    slideid?: Id
    /** -1 for a slide without build steps. */
    step: number
    total: number
  }
  showfinished: InLesson & { presentation: Id; title: string }
  slidenav: InLesson & {
    presentation: Id
    to: number
    slideid: Id
    step: number
    total: number
    /** At once; the same message follows without it when the slide has stood for a while. */
    im: boolean
  }
  navtoslide: Marked & { presentation: Id; to: number }
  videostatuschanged: { status: 'play'; [field: string]: unknown }
  qrcodezoomed: InLesson & { qrcode: QrDisplay }

  // Problems
  probleminfo: Marked & { problemid: Id; problemId?: Id }
  postproblemresult: Marked & { problemid: Id; showresult: boolean }
  closeproblemresult: InLesson & { problemid: Id; showresult: boolean }
  sproblemshown: Marked & { spid: Id; resultindex?: number }
  sendsproblem: Marked & { spid: Id; pid: Id }
  problemremarkshown: Marked & { prob: Id }
  sendremark: InLesson & { prob: Id; pres: Id; sid: Id }
  closequizresult: Marked & { quizid: Id }

  // What students say
  showdanmu: Marked & { danmu: string; danmuid: Id }
  danmushown: Marked & { danmuid: Id }
  turnondanmu: InLesson & TimelineEvent
  turnoffdanmu: InLesson & TimelineEvent
  postshown: Marked & { postid: Id }
  sendpost: InLesson & { postid: Id }
  wordcloudshown: Marked & { cat: string }
  /** A full-screen view was closed here. */
  closedmask: Marked & { type: string }

  // Roll call
  /** `sc`: how many students are in the draw. */
  callwokeup: Marked & { sc: number }
  calledlist: Marked & { page: number; size: number }
  callstarted: Marked
  callpause: Marked
  callpaused: Marked & { uid: Id; dt?: number }
  /** Students are to close a full-screen view. */
  closemask: Marked & { type: string }

  // Meeting
  controldevice: { lessonid?: Id; type: 'audio' | 'video'; value: boolean; uid: Id | Id[] }
  openaudio: InLesson & { user_id: Id }
  /** A new screen share takes the place of `share_id`'s. */
  alertothershared: InLesson & { share_id: Id; replace_user: string }

  // Blackboard
  touchdata: BoardChange & {
    action: 'write' | 'erase'
    devwidth: number
    devheight: number
    coords: StrokePoint[]
    color: string
    duration: number
  }
  newboard: BoardChange & { lenunit: 1; devwidth: number; devheight: number }
  boardclear: BoardChange
  boardnav: BoardChange
  boardclose: BoardChange
}

/** Of a problem that runs: the service's time now, when it was sent, and its limit in seconds or -1. */
interface ProblemClock {
  problemid: Id
  now: number
  dt: number
  limit: number
}

/**
 * What the service sends, as far as somebody reads it. Much of it comes from another client of the lesson, such
 * as the teacher's phone.
 */
interface Received {
  // Connection
  /** Answers a hello with what runs in the lesson. */
  hello: InLesson & {
    interactive?: boolean
    danmu?: boolean
    /** Invitation of the Tencent Meeting that runs. */
    tencentInteractive?: string
    addinversion?: number
    /** For those who watch. */
    timeline?: TimelineEntry[]
  }
  fetchtimeline: InLesson & { msgid: number; timeline: TimelineEntry[] }
  /** Who presents the lesson, empty for nobody, and who announced it, 0 for nobody. */
  detectlesson: InLesson & { addinuid: Id; addinname: string; addinversion: number; wakeuid: Id }
  deprive: InLesson & { userid: Id; name: string }
  depriveaction: InLesson & { action: 'self' | 'agree' | 'reject'; name?: string }
  lessonfinished: InLesson & Partial<TimelineEvent>
  forcequit: InLesson

  // People
  /** Somebody has checked in. */
  signin: InLesson & { uid: Id; name?: string; nickname?: string; avatar?: string; dt?: number }
  displayname: { hide: boolean }
  userjoin: { uid: Id; name: string; avatar?: string; role?: string; video: boolean; audio: boolean }
  userleave: { uid: Id }
  changedevice: { uid: Id; type: 'audio' | 'video'; value: boolean }
  /** Whose devices were switched off. */
  controldevice: { students: Id[] }

  // Meeting
  startinteractive: InLesson
  endinteractive: InLesson
  sharescreen: { uid: Id; shareid: Id; sharename: string }
  endsharescreen: { uid: Id }
  alertothershared: { replace_user: string }
  starttencentinteractive: { url?: string }
  endtencentinteractive: object

  // Slides
  tryzoomqrcode: { qrcode?: QrDisplay }
  tryshowpresentation: object
  showpresentation: { presentation: Id }
  showfinished: object
  endshow: object
  next: object
  prev: object
  navtoslide: { to: number }
  slidenav: { unlockedproblem?: Id[] }
  /** Of a video or audio on the slide. */
  videocontrol: { pptshapeid?: Id; [field: string]: unknown }

  // Problems
  unlockproblem: InLesson & {
    unlockedproblem?: Id[]
    problem: { prob: Id; dt: number; limit: number }
  }
  probleminfo: ProblemClock
  extendtime: { problem: { limit: number; [field: string]: unknown } }
  problemfinished: { prob: Id }
  postproblemresult: { problemid: Id; showresult: boolean; blank?: unknown }
  closeproblemresult: object
  showsproblem: { spid: Id; teamid?: Id; resultindex?: number }
  sendsproblem: { problem: { spid?: Id } }
  showproblemremark: { prob: Id }
  problemremark: { remark: { prob: Id } }
  newquiz: { quiz: { quiz: Id; dt: number } }
  quizfinished: { quizid: Id }
  postquizresult: { quizid: Id }
  closequizresult: object

  // What students say
  showdanmu: { danmuid: Id; danmu?: string }
  newdanmu: { danmuid?: Id; danmu?: string }
  systemdanmu: { danmuid?: Id; danmu?: string }
  turnondanmu: Partial<TimelineEvent>
  turnoffdanmu: Partial<TimelineEvent>
  showpost: { postid: Id }
  sendpost: { post: { postid: Id } }
  unreadpost: { number?: number }
  showwordcloud: { cat: string }
  emoji: { slideid: Id; emoji: number; count: number }
  displayemoji: object

  // Roll call
  callwakeup: object
  calledlist: { calledlist: { uid: Id; name?: string; nickname?: string; avatar?: string; dt?: number }[] }
  callstart: object
  /** The student who was picked. */
  callpause: { uid: Id; dt?: number; name?: string; avatar?: string }
  closemask: InLesson & { type: string }

  // Tasks of the lecture companion
  sendinstr: { it: { task: Id } }
  instrfinished: { task: Id; dt: number }
  instrmsg: { task: Id; user: unknown; content: unknown }
}

type Messages<Table> = { [Op in keyof Table]: { op: Op } & Table[Op] }

type OutgoingMessages = Messages<Sent>
type IncomingMessages = Messages<Received>

export type OutgoingOp = keyof Sent
export type IncomingOp = keyof Received
/** Any message that a client sends, or the one of a given op. */
export type OutgoingMessage<Op extends OutgoingOp = OutgoingOp> = OutgoingMessages[Op]
/** Any message that a client receives, or the one of a given op. */
export type IncomingMessage<Op extends IncomingOp = IncomingOp> = IncomingMessages[Op]
