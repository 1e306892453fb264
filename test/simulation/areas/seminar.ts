/*
 * Simulates people who hold and record a seminar, with random actions and rules that judge the
 * resulting state. Each action picks a person by index, and its `can` looks at the current pages
 * before `does` runs. So the order of scheme, seminar, recording and end follows from the buttons
 * that are there, not from a script. Starting a recording notes the time for that computer, and
 * the rule on long sleep reads it back. The other rules compare the station with the captured
 * screen, the files on disk and the slide in the lesson. A rule returns a complaint, or something
 * falsy if all is well.
 */
import fc from 'fast-check'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'
import type { Computer } from '../world/computer'
import { decide, leave, prepared, where } from './director'

const personAt = (lesson: Lesson, n: number) => prepared(lesson).people[n]

/** The station beside the picture that is recorded. */
const stationOf = (lesson: Lesson, n: number) => {
  // The director may be on another page than a station. The result is then undefined, and the
  // person counts as not recording.
  const station = personAt(lesson, n)?.in('director')
  return station?.route.startsWith('/station/') ? station : undefined
}

/** In the list, where the others have no course. */
const schemeOfClass = (lesson: Lesson, n: number) =>
  personAt(lesson, n)
    ?.in('director')
    .find('.program-card .open', /^(?!.*--)/)

/** Also while a dialog lies over it. */
const isRecording = (lesson: Lesson, n: number) => stationOf(lesson, n)?.find('button', '结束') !== undefined

/**
 * Gives 0 or 1, an index into the prepared people. If nobody has that index, the optional chaining
 * makes each `can` falsy instead of throwing.
 */
const at = fc.nat({ max: 1 })

/** When somebody has last started a recording there. */
const startTimes = memory(() => new Map<Computer, number>())

/** A button of the station. */
const press = (button: string, says: string, weight: number) =>
  action({
    says: n => `${where(n)} ${says}`,
    choice: at,
    weight,
    // Without a station the first half is true and the second undefined, so the button isn't
    // offered. The `!` in `does` relies on this.
    can: (lesson, n) => !stationOf(lesson, n)?.modal && stationOf(lesson, n)?.control(button),
    does: (lesson, n) => stationOf(lesson, n)!.press(button),
  })

const capturesScreen = ({ openPages, devices }: Computer) =>
  openPages.some(({ window }) => devices.isOn('screen', window))

/** What the client knows of the recordings that are not done. */
function listOf(computer: Computer): string {
  // The match is lazy and ends at the first closing bracket. Without a match, no copy counts as
  // listed.
  return /"transcodings":\[.*?\]/.exec(computer.readMemory())?.[0] ?? ''
}

/** Returns what is wrong with the recordings on this computer's disk. */
function brokenRecording(computer: Computer, isRecordingNow: boolean): string | undefined {
  const folder = join(computer.options.folder, 'desktop')
  // A computer without this folder has no recordings yet, so nothing is wrong with them.
  const films = existsSync(folder) ? readdirSync(folder).filter(name => name.endsWith('.webm')) : []
  for (const film of films) {
    const copy = film.replace('.webm', '.mp4')
    const pieces = readFileSync(join(folder, film), 'utf8').split('\n')
    // What follows the last line break is taken off the pieces. The lines `0 100`, `1 200` and
    // `end` give two pieces, and `end` as the last.
    const last = pieces.pop()
    // Pieces are numbered from 0 without gaps. If piece 1 is lost, `2 300` stands at index 1 and
    // doesn't start with `1 `. The space keeps `10 ` from passing as piece 1.
    if (pieces.some((piece, n) => !piece.startsWith(`${n} `))) return `${film} lacks a piece`
    // The slash and the quote enclose the whole file name, so `a.mp4` isn't found in an entry for
    // `ba.mp4`.
    const isListed = listOf(computer).includes(`/${copy}"`)
    // The second number of a piece is compared as a time. A film without `end` whose last piece is
    // older than `startedAt` isn't cut off in this sense, but it still needs a copy or a place in
    // the list. Without any piece the number is NaN, and the comparison is false.
    const isCutOff = last !== 'end' && Number(pieces.at(-1)?.split(' ')[1]) > computer.startedAt
    // A film that is still being recorded can't have its end or its copy yet.
    if (isRecordingNow && isCutOff) continue
    if (isCutOff && !isListed) return `${film} lacks its end`
    if (existsSync(join(folder, copy))) {
      // Joining restores what `split` and `pop` took apart, so the copy has to equal the film to
      // the last character.
      const isSame = readFileSync(join(folder, copy), 'utf8') === [...pieces, last].join('\n')
      if (!isSame) return `${copy} is not the whole recording`
    } else if (!isListed) return `${film} has no MP4 copy, and nobody knows`
  }
  return undefined
}

/** A seminar that was prepared in the director is held and recorded. */
export const seminar: Area = {
  actions: [
    action({
      says: n => `${where(n)} opens the scheme of a class`,
      choice: at,
      weight: 150,
      can: (lesson, n) => !personAt(lesson, n)?.in('director').modal && schemeOfClass(lesson, n),
      does: (lesson, n) => personAt(lesson, n)!.in('director').click(schemeOfClass(lesson, n)!),
    }),
    action({
      says: n => `${where(n)} starts the seminar`,
      choice: at,
      weight: 400,
      can: (lesson, n) => {
        const director = personAt(lesson, n)?.in('director')
        // Its classroom is linked.
        return !director?.modal && director?.find('.linked') && director.control('开始直播')
      },
      async does(lesson, n) {
        const director = personAt(lesson, n)!.in('director')
        await director.pressInTurn('开始直播', '录制模式', '确定')
      },
    }),
    action({
      says: n => `${where(n)} starts recording`,
      choice: at,
      weight: 100,
      can: (lesson, n) => !stationOf(lesson, n)?.modal && stationOf(lesson, n)?.control('开始录制'),
      does(lesson, n) {
        // Only this action sets the time. Going on with 继续 leaves it, so a recording that is
        // resumed after a long sleep still counts as started before it.
        startTimes(lesson).set(personAt(lesson, n)!.computer, lesson.world.clock.now())
        stationOf(lesson, n)!.press('开始录制')
      },
    }),
    press('暂停', 'pauses the recording', 15),
    press('继续', 'goes on recording', 60),
    press('结束', 'ends the recording', 30),
    press('结束导播', 'ends the seminar', 15),
    action({
      says: n => `${where(n)} agrees`,
      choice: at,
      weight: 100,
      can: (lesson, n) => stationOf(lesson, n)?.modal && stationOf(lesson, n)!.control('确定'),
      does(lesson, n) {
        decide(lesson, personAt(lesson, n)!, '确定')
        stationOf(lesson, n)!.press('确定')
      },
    }),
    action({
      says: ([n, nth]) => `${where(n)} shows slide ${nth + 1}`,
      choice: fc.tuple(at, fc.nat({ max: 5 })),
      weight: 30,
      can: (lesson, [n, nth]) => {
        const station = stationOf(lesson, n)
        // `nth` counts from 0 and `nth-of-type` from 1, so 0 means slide 1. If there are fewer
        // slides, no `.veil` is found and the action isn't offered.
        return !station?.modal && station?.find(`.station-slides li:nth-of-type(${nth + 1}) .veil`)
      },
      async does(lesson, [n, nth]) {
        const station = stationOf(lesson, n)!
        station.click(station.find(`.station-slides li:nth-of-type(${nth + 1}) .veil`)!)
        await station.pressInTurn('切换画面')
      },
    }),
    action({
      says: n => `${where(n)} tries a recording's MP4 copy again`,
      choice: at,
      weight: 60,
      can: (lesson, n) => personAt(lesson, n)?.in('lesson').control('点击重试'),
      does: (lesson, n) => personAt(lesson, n)!.in('lesson').press('点击重试'),
    }),
    action({
      says: n => `${where(n)} closes the client`,
      choice: at,
      weight: 1,
      can: (lesson, n) => personAt(lesson, n)?.control('导播'),
      does(lesson, n) {
        leave(lesson, personAt(lesson, n)!, false)
        personAt(lesson, n)!.computer.mainWindow!.close()
      },
    }),
    action({
      says: ([n, seconds]) => `${where(n)}: the disk is full for ${seconds} s`,
      choice: fc.tuple(at, fc.integer({ min: 5, max: 300 })),
      weight: 3,
      // A disk that is already full is left alone. Otherwise two timers would overlap, and the
      // earlier one would free the disk before the later one is due.
      can: (lesson, [n]) => isRecording(lesson, n) && !personAt(lesson, n)!.computer.disk.isFull,
      does(lesson, [n, seconds]) {
        const { disk } = personAt(lesson, n)!.computer
        disk.isFull = true
        lesson.world.clock.after(seconds * 1000, () => (disk.isFull = false))
      },
    }),
    action({
      says: ([n, seconds]) => `${where(n)}: the computer sleeps for ${seconds} s`,
      choice: fc.tuple(at, fc.integer({ min: 5, max: 600 })),
      weight: 8,
      can: (lesson, [n]) => isRecording(lesson, n),
      does(lesson, [n, seconds]) {
        const { computer } = personAt(lesson, n)!
        computer.sleep()
        // The computer wakes by the clock, not within this action. Between 5 and 600 s, sleeps
        // fall on both sides of the 181 s from which the rule on long sleep judges.
        lesson.world.clock.after(seconds * 1000, () => computer.wake())
      },
    }),
  ],
  rules: [
    {
      says: 'The screen is captured while the station says so, and only then',
      broken(lesson) {
        for (const [n, { computer }] of prepared(lesson).people.entries()) {
          if (computer.isAsleep || !computer.isRunning) continue
          const isOn = capturesScreen(computer)
          // `isRecording` also counts a station that is covered by a dialog, so capturing behind a
          // dialog is no complaint.
          if (isOn && !isRecording(lesson, n)) return 'it is captured, and nobody wants that'
          // The station says if there is no picture, and keeps its state while it closes.
          const station = stationOf(lesson, n)
          const isMissed = station?.control('结束') && !station.find('.stream-error')
          if (!isOn && isMissed) return 'nothing is recorded'
        }
        return undefined
      },
    },
    {
      says: 'After more than three minutes asleep, nothing is recorded until somebody starts it again',
      broken(lesson) {
        const isWrong = prepared(lesson).people.some(({ computer }) => {
          const { lastSleep } = computer
          // Three minutes are 180 000 ms, and one second is added as a margin. A sleep of 180 s is
          // not judged, one of 181 s is.
          if (!lastSleep || lastSleep.until - lastSleep.from < 181_000) return false
          // Without a noted start, Infinity is never before the end of the sleep, so there is no
          // complaint. If a recording started at 50 s and the sleep ended at 400 s, capturing is
          // wrong. After a new start at 410 s it is right.
          return capturesScreen(computer) && (startTimes(lesson).get(computer) ?? Infinity) < lastSleep.until
        })
        return isWrong && 'the screen is captured'
      },
    },
    {
      says: 'Every recording is whole, or its teacher can still have it finished',
      broken(lesson) {
        for (const [n, { computer }] of prepared(lesson).people.entries()) {
          // A full disk takes the client's list no more than the recording.
          if (!computer.isRunning || computer.disk.isFull) continue
          const wrong = brokenRecording(computer, isRecording(lesson, n))
          if (wrong) return wrong
        }
        return undefined
      },
    },
    {
      says: 'The slide on air is the one that the station shows',
      broken(lesson) {
        for (const [n, person] of prepared(lesson).people.entries()) {
          // The stage can be compared only while the slide on air is also the previewed one. With
          // another slide in the preview, the two may differ.
          const isPreviewed = stationOf(lesson, n)?.find('.on-air.previewed')
          const [shown, onAir] = [
            person.in('director').find('.stage .shapes'),
            person.in('lesson').find('.current .shapes'),
          ].map(shapes => shapes && person.textOf(shapes))
          // A lesson without a current slide isn't judged, but a stage without shapes is wrong
          // while the lesson has some.
          if (isPreviewed && onAir !== undefined && shown !== onAir) return `“${shown}”, on air is “${onAir}”`
        }
        return undefined
      },
    },
  ],
}
