/*
 * Simulates a lesson held in Tencent Meeting whose screen the client records, with interruptions
 * by sleep or an empty battery. Messages are sent to the client as if they came from the embedded
 * meeting page, and the meeting itself is started directly at the service. The wish to record is
 * remembered with its computer and time, and it lapses after a long sleep. The rules compare that
 * wish, the teacher's bar and the film arriving at the service.
 */
import fc from 'fast-check'
import type { Person } from '../../people/person'
import { action, memory, type Area } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { mayStart, memories, shownTo, tencentMeetingOf } from './seen'

/**
 * In milliseconds, one second above three minutes. The laptop is closed for at most 170 s or at
 * least 190 s, so each draw is clearly on one side.
 */
const longSleep = 181_000

const recordings = memory(() => ({
  /** Where and when the teacher has last wanted one. */
  wanted: undefined as { at: Person['computer']; since: number } | undefined,
}))

/** What the teacher's bar says of it. */
export const recordingShownTo = ({ sees }: Person) =>
  sees.includes('屏幕录制中') ? 'running' : sees.includes('录制中断') ? 'broken' : 'none'

/** Whether a film of the lesson is arriving. */
function isRecording({ world, record }: Lesson): boolean {
  // Looks only at pushes without a key, so a push that has one doesn't count as a film of the
  // lesson.
  const { pushes } = world.school.code.recordings.playbackOf(record)
  return pushes.some(({ key }) => key === undefined)
}

/** Undefined if the teacher has ended it, or a long sleep has. */
function wantedRecording(lesson: Lesson) {
  const { wanted } = recordings(lesson)
  // Without a sleep both ends are 0, which makes a length of 0 and leaves the wish as it is.
  const { from, until } = wanted?.at.lastSleep ?? { from: 0, until: 0 }
  // Wanted at 1,000 and asleep from 50,000 to 240,000, the wish lapses, as 190,000 exceeds the
  // limit. A wish made after that sleep began stands, so pressing to go on renews it.
  return wanted && wanted.since < from && until - from > longSleep ? undefined : wanted
}

function want(lesson: Lesson): void {
  const { teacher, world } = lesson
  const since = world.clock.now()
  // Holds the computer itself and not the person, because a rule checks later whether the teacher
  // still uses the same one.
  recordings(lesson).wanted = { at: teacher.computer, since }
  // Recording captures the screen, so it counts as a press for the rule about being seen or heard
  // after a long sleep.
  memories(lesson).usedAt.set(teacher, since)
}

/** The service's page that the client embeds for these meetings. */
const meetingPage = ({ teacher }: Lesson) => teacher.find<HTMLIFrameElement>('.lesson-txmeet iframe')

/** Tells the client what that page does. */
function tellFromPage(lesson: Lesson, message: object): void {
  const frame = meetingPage(lesson)
  // The window that holds the frame, not the frame's own, since the client listens there for
  // messages.
  const view = frame?.ownerDocument.defaultView
  if (!frame || !view) return
  const data = { from: 'authorize', ...message }
  const { origin } = new URL(frame.src)
  // Source and origin are those of the embedded frame, so a listener that compares them with the
  // frame accepts the message. The event is made by the same window that receives it.
  view.dispatchEvent(new view.MessageEvent('message', { source: frame.contentWindow, origin, data }))
}

/** A lesson in Tencent Meeting, whose screen the client records. */
export const recording: Area = {
  actions: [
    action({
      says: 'the teacher teaches in Tencent Meeting, and has the screen recorded',
      weight: 12,
      can: mayStart,
      async does(lesson) {
        const { teacher, world, record } = lesson
        const { service, code, sockets } = world.school
        if (!(await teacher.pressInTurn('课堂互动', '腾讯会议')) || !meetingPage(lesson)) return
        const host = { openId: 'open-2', username: teacher.name, accountType: 0 }
        const call = { world: service.worldOf(0)!, sockets, lesson: record }
        // Takes the place of the meeting service's page: the meeting exists at the school before
        // the client hears of it, and its id goes into the later message.
        const { meetingId } = code.tencentMeetings.startMeeting(call, host)
        tellFromPage(lesson, { op: 'invite' })
        await world.pass(1000)
        // The client may have removed the page during the second that has passed, and then no
        // recording is wanted.
        if (!meetingPage(lesson)) return
        // Noted before the client is told to start, so that a film arriving at once already has
        // somebody who wants it.
        want(lesson)
        tellFromPage(lesson, { op: 'start-record', meetingId, sourceId: 'screen:1:0' })
        tellFromPage(lesson, { op: 'closed' })
      },
    }),
    action({
      says: 'the teacher goes on recording',
      weight: 60,
      can: ({ teacher }) => teacher.control('继续录制'),
      does(lesson) {
        // Renews both time and computer, so a recording that a long sleep had ended is wanted
        // again from here.
        want(lesson)
        lesson.teacher.press('继续录制')
      },
    }),
    action({
      says: answer => `the teacher wants to end Tencent Meeting, and presses ${answer}`,
      choice: fc.constantFrom('确认', '确认', '取消'),
      weight: 5,
      can: lesson => tencentMeetingOf(lesson) && !lesson.teacher.modal && lesson.teacher.control('课堂互动'),
      // The wish isn't cleared here. Both rules ask for a running meeting as well, so it loses its
      // effect when the meeting ends.
      does: ({ teacher }, answer) => teacher.pressInTurn('课堂互动', '结束腾讯会议', answer),
    }),
    action({
      says: ([seconds, isEmpty]) =>
        `the teacher closes the laptop for ${seconds} s while it records${isEmpty ? ', and its battery is empty' : ''}`,
      choice: fc.tuple(
        fc.oneof(fc.integer({ min: 20, max: 170 }), fc.integer({ min: 190, max: 900 })),
        fc.boolean(),
      ),
      weight: 4,
      can: ({ teacher }) => recordingShownTo(teacher) === 'running',
      async does(lesson, [seconds, isEmpty]) {
        const { teacher, world } = lesson
        const { computer } = teacher
        // An empty battery cuts the power instead of putting the computer to sleep, so it has to
        // be started again afterwards and not just woken.
        if (isEmpty) computer.cutPower()
        else computer.sleep()
        await world.pass(seconds * 1000)
        if (!isEmpty) return computer.wake()
        // With the power cut, a long break ends the wish by hand: 200 s make 200,000, above the
        // limit, while after 170 s it still stands.
        if (seconds * 1000 > longSleep) recordings(lesson).wanted = undefined
        await computer.start()
        // Ten seconds for the computer to come up before the next action.
        await world.pass(10_000)
      },
    }),
  ],
  rules: [
    {
      says: 'Nothing records that nobody wants',
      // A film is in order while something is on air or while a meeting with a wanted recording is
      // running. If neither holds, the sentence at the end becomes the complaint.
      broken: lesson =>
        isRecording(lesson) &&
        shownTo(lesson.teacher) === 'nothing' &&
        !(tencentMeetingOf(lesson) && wantedRecording(lesson)) &&
        'a film of the lesson arrives',
    },
    {
      says: 'A recording goes on, or is said to be broken',
      broken(lesson) {
        const { teacher } = lesson
        const shown = recordingShownTo(teacher)
        // Nothing is judged while her screen doesn't tell what is on air or a dialog is open.
        if (!shownTo(teacher) || teacher.modal) return undefined
        // Compared only with nothing on air, since a live or meeting can send a film without the
        // bar speaking of a recording.
        if ((shown === 'running') !== isRecording(lesson) && shownTo(teacher) === 'nothing')
          return `the teacher's bar says ${shown}, the service ${isRecording(lesson) ? 'gets a film' : 'gets nothing'}`
        // Only the computer on which it began can go on with it.
        const isWanted = tencentMeetingOf(lesson) && wantedRecording(lesson)?.at === teacher.computer
        // The bar may say running or broken. Only its silence is reported, while the recording is
        // still wanted on this computer.
        return isWanted && shown === 'none' && 'it has ended, and nobody says so'
      },
    },
  ],
}
