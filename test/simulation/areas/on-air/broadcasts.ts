/*
 * Simulates how lives and meetings are started, closed early, fed from another program, ended, and
 * joined or left by students. The teacher's actions work through the client's menus and dialogs,
 * and stop quietly if a button is not there. Once a start has been confirmed they record what is
 * wanted in the lesson's memory, which the rules for what is on air read. They then wait for the
 * screen to show the outcome, and clear the notes that no longer apply.
 */
import fc from 'fast-check'
import { action, type Action } from '../../story/area'
import { mayStart, memories, press, waitFor } from './seen'

/**
 * Kept as literal types, so the comparison that tells a meeting from a live is checked against
 * these labels.
 */
const kinds = ['语音直播', '视频直播', '互动直播'] as const

/** Lives and meetings begin, and end. */
export const broadcasts: Action[] = [
  action({
    // The tuple's second entry, the pause after choosing the kind, is left out of the sentence. An
    // undefined patience means that she waits for the start instead of closing the dialog.
    says: ([kind, , patience, isSlow]) =>
      `the teacher starts “${kind}”${isSlow ? ' on a slow line' : ''}${patience === undefined ? '' : `, and closes it after ${patience} ms`}`,
    choice: fc.tuple(
      fc.constantFrom(...kinds),
      fc.integer({ min: 1000, max: 6000 }),
      fc.option(fc.integer({ min: 0, max: 9000 }), { nil: undefined, freq: 4 }),
      // Then the service hears of it while the dialog can still be closed.
      fc.constantFrom(false, false, true),
    ),
    weight: 40,
    can: mayStart,
    async does(lesson, [kind, pause, patience, isSlow]) {
      const { teacher, world } = lesson
      const { line } = teacher.computer
      for (const name of ['课堂互动', '开启直播']) if (!(await press(lesson, name))) return
      const memory = memories(lesson)
      // The dialog shows the camera.
      memory.usedAt.set(teacher, world.clock.now())
      // The drawn pause follows this press, so the dialog is confirmed at varying moments, 1 to 6
      // s after it was asked for.
      if (!(await press(lesson, kind, pause))) return
      // On a slow line the dialog comes late.
      for (let seconds = 0; seconds < 20 && !teacher.modal; seconds++) await world.pass(1000)
      const isMeeting = kind === '互动直播'
      // No pause follows this press, so the line can turn slow and the notes can be made before
      // simulated time goes on.
      if (!(await press(lesson, isMeeting ? '开启' : '开启直播', 0))) return
      // A line that already has a fault keeps it. Otherwise the timer for 20 s from now would
      // declare it good before its own time is over.
      if (isSlow && line.state === 'good') {
        line.become('slow')
        world.clock.after(20_000, () => line.become('good'))
      }
      const wanted = isMeeting ? 'meeting' : 'live'
      const starting = { at: world.clock.now(), page: teacher.computer.page }
      // Replaces the notes of an earlier broadcast. The empty map forgets which devices she
      // switched before, as a new start sets them afresh.
      Object.assign(memory, { wanted, startedBy: teacher, starting, switched: new Map() })
      if (patience !== undefined) {
        await world.pass(patience)
        // Closing counts only while the dialog is open. If the start was quicker than her
        // patience, she keeps wanting it and the wait below applies.
        if (teacher.modal && (await press(lesson, '关闭'))) return void (memory.wanted = undefined)
      }
      // Cleared only after the start has been seen. Until then the time and page stay noted for
      // telling whether the start was cut off.
      if (await waitFor(lesson, `start “${kind}”`, wanted)) memory.starting = undefined
    },
  }),
  action({
    says: 'the teacher broadcasts what another program sends',
    weight: 12,
    can: mayStart,
    async does(lesson) {
      const { teacher, world } = lesson
      const { pushUrl } = await world.school.control('live/outside-address', {})
      // The address is made ready to receive before the teacher types it, as the outside program
      // is sending by then.
      world.school.receivePush(String(pushUrl))
      // On Windows the outside broadcast is an entry below the one for lives, elsewhere an entry
      // of its own, so the path has one step more.
      const way = teacher.computer.options.system === 'win32' ? ['开启直播', '外部推流直播'] : ['推流直播']
      if (!(await teacher.pressInTurn('课堂互动', ...way)) || !teacher.modal) return
      const field = teacher.find<HTMLTextAreaElement>('textarea', undefined, teacher.modal)
      if (!field) return
      teacher.type(String(pushUrl), field)
      await world.pass(300)
      if (!(await press(lesson, '传输直播画面', 0))) return
      const started = { wanted: 'live', startedBy: teacher, starting: undefined, switched: new Map() }
      Object.assign(memories(lesson), started)
      await waitFor(lesson, 'broadcast what another program sends', 'live')
    },
  }),
  action({
    says: 'the teacher ends what is on air',
    weight: 15,
    can: ({ teacher }) => teacher.control('结束直播'),
    async does(lesson) {
      // Ending takes two presses, and the wish is kept if the confirmation isn't reached.
      if (!(await press(lesson, '结束直播')) || !(await press(lesson, '确认', 0))) return
      if (await waitFor(lesson, 'end what is on air', 'nothing'))
        Object.assign(memories(lesson), { wanted: undefined, starting: undefined })
    },
  }),
  action({
    says: (n, { students }) => `${students[n]!.name} joins the meeting`,
    choice: fc.nat({ max: 1 }),
    weight: 60,
    can: ({ students }, n) => students[n]!.control('点击加入'),
    does(lesson, n) {
      // Joining counts as a press for the devices, so that the rule about long sleep doesn't blame
      // a student who joined after waking.
      const student = lesson.students[n]!
      // The devices are on again as they were.
      memories(lesson).usedAt.set(student, lesson.world.clock.now())
      student.press('点击加入')
    },
  }),
  action({
    says: (n, { students }) => `${students[n]!.name} leaves the meeting`,
    choice: fc.nat({ max: 1 }),
    weight: 3,
    can: ({ students }, n) => students[n]!.control('退出互动'),
    does: ({ students }, n) => students[n]!.press('退出互动'),
  }),
]
