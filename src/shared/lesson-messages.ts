/**
 * Every message of the lesson socket by its `op`, for the client and the stand-in service. An outgoing message
 * is a type in `Sent`. An incoming one is a shape in `received`, which gives both its type and its run-time
 * check. Ids are sent as the service gave them. Slides are counted from 1.
 */
import { sameId, type Id } from './records/id'
import type { StrokePoint } from './records/board'
import type { TimelineEntry } from './records/timeline'
import {
  array,
  boolean,
  id,
  idOrEmpty,
  number,
  numeric,
  object,
  oneOf,
  optional,
  string,
  unknown,
} from './shape'
import type { Fields, InferFields, Shape } from './shape'
import { isMeetingPage } from './service-constants'

interface InLesson {
  lessonid: Id
}

/** Most senders put the current time in milliseconds, a few a fixed string. */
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

/** How the QR code is displayed: 1 small, 2 big, 99 full screen, 0 hidden; 101 and 102 as requested. */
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
  /** Asks the presenter to hand the lesson over, or takes that back. */
  deprive: InLesson & { role: 'addin'; name: string; withdrawn?: true }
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
    /** True for the immediate message, false for its repeat after the slide has been shown for a while. */
    im: boolean
  }
  navtoslide: Marked & { presentation: Id; to: number }
  // From the teacher's phone, for the presenter.
  tryshowpresentation: InLesson
  next: InLesson
  prev: InLesson
  endshow: InLesson
  videostatuschanged: { status: 'play'; [field: string]: unknown }
  qrcodezoomed: InLesson & { qrcode: QrDisplay }

  // Problems
  /** Lessons with digital pens name the problem twice. */
  probleminfo: Marked & { problemid: Id; problemId?: Id }
  postproblemresult: Marked & { problemid: Id; showresult: boolean }
  closeproblemresult: InLesson & { problemid: Id; showresult: boolean }
  sproblemshown: Marked & { spid: Id; resultindex?: number }
  sendsproblem: Marked & { spid: Id; pid: Id }
  problemremarkshown: Marked & { prob: Id }
  sendremark: InLesson & { prob: Id; pres: Id; sid: Id }
  closequizresult: Marked & { quizid: Id }
  /** From the teacher's phone. */
  displayname: InLesson & { hide: boolean }
  // From the teacher's phone, to open a page on the class screen.
  showsproblem: InLesson & { spid: Id; teamid?: Id; resultindex?: number }
  showproblemremark: InLesson & { prob: Id }
  postquizresult: InLesson & { quizid: Id }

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
  // From the teacher's phone, for the presenter.
  callwakeup: Marked
  callstart: Marked
  /** `sc`: how many students are in the draw. */
  callwokeup: Marked & { sc: number }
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

const student = {
  uid: id,
  name: optional(string),
  nickname: optional(string),
  avatar: optional(string),
  /** The student number. */
  sid: optional(idOrEmpty),
  dt: optional(number),
}
/** Only the `type` is checked, so that one odd entry does not cost the whole history. Its reader checks the rest. */
const timelineEntry = object({ type: string }) as Shape<TimelineEntry>
/** An entry that is pushed by itself may lack the `type`, which its op implies. */
const pushedEntry = object({})
const withEvent = { event: optional(pushedEntry as Shape<TimelineEntry<'event'>>) }
/** The client embeds it, so a link to any other site counts as missing. */
const invitation: Shape<string | undefined> = value =>
  typeof value === 'string' && isMeetingPage(value) ? value : undefined
const withBoard = { board: object({ boardid: id }) as Shape<TimelineEntry<'board'>> }
const boardStroke = object({ coords: array(object({})) }) as Shape<TimelineEntry<'draw'>>
const liveAddresses = object({ flv: string, hls: optional(string) })
const liveStreams = optional(array(object({ url: string, quality: string })))
/** Phones send far less. One endless text would stall the danmu window. */
const danmuText: Shape<string> = (value, path) => string(value, path).slice(0, 200)
const danmu = { danmuid: optional(id), danmu: optional(danmuText) }

/**
 * What the service sends, much of it relayed from another client such as the teacher's phone. A message that
 * does not match is dropped, so require only what a handler can't do without. Any of them may have a `lessonid`.
 */
const received = {
  // Connection
  /** Answers every hello, so also after a reconnect, with what is running in the lesson. */
  hello: {
    interactive: optional(boolean),
    danmu: optional(boolean),
    /** Invitation link of the running Tencent Meeting. */
    tencentInteractive: invitation,
    addinversion: optional(numeric),
    /** The presentation shown last. Its current slide is named only while the show runs. */
    presentation: optional(id),
    slideindex: optional(number),
    slideid: optional(id),
    /** The running broadcast. */
    liveid: optional(idOrEmpty),
    /** For those who watch: the history. */
    timeline: optional(array(timelineEntry)),
  },
  fetchtimeline: { msgid: optional(number), timeline: array(timelineEntry) },
  detectlesson: {
    /** The presenter; empty for nobody. */
    addinuid: optional(idOrEmpty),
    addinname: optional(string),
    addinversion: optional(numeric),
    /** Who announced the lesson; 0 for nobody. */
    wakeuid: optional(idOrEmpty),
  },
  deprive: { userid: id, name: optional(string), withdrawn: optional(boolean) },
  /** The presenter's answer to `userid`: "self", "agree" or "reject". */
  depriveaction: { action: optional(string), userid: optional(id), name: optional(string) },
  lessonfinished: withEvent,
  forcequit: {},

  // People
  /** Somebody has checked in. */
  signin: student,
  displayname: { hide: boolean },
  userjoin: {
    uid: id,
    name: optional(string),
    avatar: optional(string),
    role: optional(string),
    video: optional(boolean),
    audio: optional(boolean),
  },
  userleave: { uid: id },
  changedevice: { uid: id, type: oneOf('audio', 'video'), value: boolean },
  /** For the sender: whose devices were switched. For a student: that the teacher has switched a device. */
  controldevice: {
    students: optional(array(unknown)),
    uid: optional(unknown),
    type: optional(oneOf('audio', 'video')),
    value: optional(boolean),
  },
  /** "fs": the ban on speaking; "fss": who may share a screen. */
  bandevice: { type: oneOf('fs', 'fss'), value: number },
  /** For a student: the teacher's invitation to speak. */
  openaudio: { user_id: id },

  // Meeting
  startinteractive: withEvent,
  endinteractive: withEvent,
  sharescreen: { uid: id, shareid: id, sharename: string },
  endsharescreen: { uid: optional(id) },
  alertothershared: { replace_user: string },
  starttencentinteractive: { url: invitation, ...withEvent },
  endtencentinteractive: withEvent,

  // Live broadcast. With `timeline` false the students' timeline gets no message.
  startlive: {
    liveid: optional(idOrEmpty),
    caster: optional(unknown),
    liveurl: optional(liveAddresses),
    type: optional(number),
    streams: optional(object({ flv: liveStreams, hls: liveStreams })),
    timeline: optional(boolean),
    ...withEvent,
  },
  updateliveurl: { url: optional(liveAddresses), type: optional(number) },
  endlive: { timeline: optional(boolean), ...withEvent },
  /** 1 normal, -1 connecting, -2 poor network, -3 the sound is being switched, -4 the picture is. */
  livestatus: { status: number, voice: optional(boolean) },

  // Slides
  /** See `QrDisplay`. */
  tryzoomqrcode: { qrcode: optional(number) },
  tryshowpresentation: {},
  presentationcreated: { presentation: optional(id) },
  presentationupdated: { presentation: optional(id) },
  showpresentation: {
    presentation: optional(id),
    slideindex: optional(number),
    slideid: optional(id),
    timeline: optional(array(timelineEntry)),
    ...withEvent,
  },
  showfinished: withEvent,
  endshow: {},
  next: {},
  prev: {},
  navtoslide: { to: number },
  slidenav: {
    /** Only teachers get the immediate message; the same slide follows without it if the presenter stays there. */
    im: optional(boolean),
    slide: optional(pushedEntry as Shape<TimelineEntry<'slide'>>),
    unlockedproblem: optional(array(id)),
  },
  /** For a video or audio on the slide. */
  videocontrol: { pptshapeid: optional(id) },

  // Problems
  unlockproblem: {
    unlockedproblem: optional(array(id)),
    problem: object({ prob: id, dt: number, limit: number, pres: optional(id), groupid: optional(id) }),
  },
  /** Of a running problem: the service's current time, when it was sent, and its limit in seconds or -1. */
  probleminfo: { problemid: id, now: number, dt: number, limit: number },
  /** `extend`: the seconds that were added, or -1. */
  extendtime: {
    problem: object({ prob: id, now: number, dt: number, limit: number, extend: optional(number) }),
  },
  problemfinished: { prob: id, dt: optional(number) },
  postproblemresult: { problemid: id, showresult: boolean, blank: unknown },
  closeproblemresult: { problemid: optional(id) },
  /** The teacher has shared a picture. */
  sendcapture: { share: object({ url: string, dt: number }) },
  showsproblem: { spid: id, teamid: optional(idOrEmpty), resultindex: optional(number) },
  sendsproblem: { problem: object({ spid: optional(id), pid: optional(id) }) },
  showproblemremark: { prob: id },
  problemremark: { remark: object({ prob: id }) },
  newquiz: { quiz: object({ quiz: id, dt: number }) },
  quizfinished: { quizid: id, ...withEvent },
  postquizresult: { quizid: id },
  closequizresult: { quizid: optional(id) },

  // What students say
  showdanmu: { ...danmu, danmuid: id },
  newdanmu: { ...danmu, isFetch: optional(boolean) },
  systemdanmu: danmu,
  turnondanmu: withEvent,
  turnoffdanmu: withEvent,
  showpost: { postid: id },
  sendpost: { post: object({ postid: id }) },
  unreadpost: { number: optional(number) },
  showwordcloud: { cat: string },
  emoji: { slideid: id, emoji: numeric, count: numeric },
  displayemoji: {},

  // Roll call
  callwakeup: {},
  calledlist: { calledlist: array(object(student)) },
  callstart: {},
  /** The student who was picked. */
  callpause: student,
  // For the phones: what the class screen shows.
  callwokeup: { sc: optional(number) },
  callstarted: {},
  callpaused: { ...student, ...withEvent },
  closemask: { type: string, msgid: optional(number) },

  // Blackboard
  newboard: withBoard,
  boardnav: withBoard,
  boardclear: withBoard,
  boardclose: { boardid: optional(id) },
  touchdata: { draw: boardStroke },

  // For students only
  redpacket: { event: pushedEntry as Shape<TimelineEntry<'redpacket' | 'updateredpacket'>> },
  updateredpacket: { event: pushedEntry as Shape<TimelineEntry<'redpacket' | 'updateredpacket'>> },
  /** `teamid`: the receiver's team, if there is one yet. */
  launchgroup: { group: object({ groupid: id }), teamid: optional(idOrEmpty) },
  cancelgroup: { groupid: id, ...withEvent },
  finishgroup: { groupid: id, teamid: optional(idOrEmpty) },
  launchreview: { review: object({ reviewid: id, prob: id }) },
  shareboard: { board: object({ url: string }) },
  notification: { notifications: array(object({ content: optional(string) })) },

  // Tasks of the lecture companion
  sendinstr: {
    it: object({ task: id, instrid: optional(id), dt: optional(number), limit: optional(number) }),
  },
  instrfinished: { task: id, dt: number },
  /** A student has asked the model something, and it has answered. */
  instrmsg: {
    task: id,
    user: object({ id, name: optional(string), avatar: optional(string) }),
    content: object({ user: string, model: string }),
  },
} satisfies Record<string, Fields>

export type OutgoingOp = keyof Sent
export type IncomingOp = keyof typeof received

/** The ops whose messages are `Marked`. */
type MarkedOp = { [Op in OutgoingOp]: Sent[Op] extends Marked ? Op : never }[OutgoingOp]

export const markedOps: Readonly<Record<MarkedOp, true>> = {
  fetchtimeline: true,
  navtoslide: true,
  probleminfo: true,
  postproblemresult: true,
  sproblemshown: true,
  sendsproblem: true,
  problemremarkshown: true,
  closequizresult: true,
  showdanmu: true,
  danmushown: true,
  postshown: true,
  wordcloudshown: true,
  closedmask: true,
  callwakeup: true,
  callstart: true,
  callwokeup: true,
  callstarted: true,
  callpause: true,
  callpaused: true,
  closemask: true,
}

/** What only the sender knows: the envelope is added, unless it is given too. */
export type MessageFields<Op extends OutgoingOp> = Omit<Sent[Op], keyof Marked> & Partial<Marked>

type OutgoingMessages = { [Op in OutgoingOp]: { op: Op } & Sent[Op] }
type IncomingMessages = { [Op in IncomingOp]: { op: Op; lessonid?: Id } & InferFields<(typeof received)[Op]> }

/** Any message that a client sends, or the one of a given op. */
export type OutgoingMessage<Op extends OutgoingOp = OutgoingOp> = OutgoingMessages[Op]
/** Any message that a client receives, or the one of a given op. */
export type IncomingMessage<Op extends IncomingOp = IncomingOp> = IncomingMessages[Op]

const envelope = object({ op: string, lessonid: optional(idOrEmpty) })

/** Parses a frame. Throws unless it is a known op, of the right shape, and for no other lesson than this one. */
export function parseIncoming(frame: string, lessonId: Id): IncomingMessage {
  const message = envelope(parseJson(frame), 'frame')
  const { op, lessonid } = message
  if (!Object.hasOwn(received, op)) throw new TypeError(`unknown op ${op.slice(0, 40)}`)
  if (lessonid && !sameId(lessonid, lessonId)) throw new TypeError(`${op} is for another lesson`)
  return object<Fields>(received[op as IncomingOp])(message, op) as IncomingMessage
}

/** The parser's own error would quote the frame, which may hold a token. */
function parseJson(frame: string): unknown {
  try {
    return JSON.parse(frame)
  } catch {
    throw new TypeError('frame is not JSON')
  }
}
