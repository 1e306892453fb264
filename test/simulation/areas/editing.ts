/*
 * Changes the slides of a presentation in PowerPoint on the teacher's Mac, and checks that the
 * class gets the same pictures in the same order. Action and rule both reach the add-in through
 * `macProgram`. On another system it gives undefined, so the action can't be chosen and the rule
 * has nothing to compare.
 */
import fc from 'fast-check'
import { readFileSync } from 'node:fs'
import { deployment } from '@/shared/deployment'
import type * as AddinProgram from '../programs/addin'
import type { Person } from '../people/person'
import { action, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'
import { program } from './shown/power-point'

/** PowerPoint on the teacher's Mac. On Windows the add-in itself keeps the class's slides current. */
function macProgram(person: Person) {
  const isMac = person.computer.options.system === 'darwin'
  return isMac ? (program(person) as AddinProgram.MacAddin | undefined) : undefined
}

/**
 * Falsy without a show as well, so slides may also be edited when none runs.
 */
const isWaiting = (person: Person) => {
  const { show } = macProgram(person)?.state ?? {}
  return show && show.stage !== 'running'
}

/** What the class sees of each slide of the presentation that runs. */
function classPictures({ world, record }: Lesson): string[] {
  const { code, service } = world.school
  const { presentation, current } = code.show.showOf(record)
  if (!presentation || !current) return []
  const storage = service.storage
  // The cover's address without its public prefix is the name in the storage. A slide without a
  // stored file still takes its place in the list, so the positions stay comparable.
  return code.presentations.presentationById(record, presentation).slides.map(({ cover = '' }) => {
    const stored = storage.find(cover.replace(deployment.objectStorage.public, ''))
    return stored ? readFileSync(stored.file, 'utf8') : 'no picture'
  })
}

const edits = ['insert-slide', 'delete-slide', 'undo-delete', 'move-slide', 'change-slide'] as const
const slide = fc.integer({ min: 1, max: 12 })

/** The teacher goes on writing the presentation in PowerPoint on a Mac while it shows. */
export const editing: Area = {
  actions: [
    action({
      says: ([button, from, to]) => `the teacher presses ${button} in PowerPoint, from ${from} to ${to}`,
      choice: fc.tuple(fc.constantFrom(...edits), slide, slide),
      weight: 15,
      // With three slides, 3 is accepted and 4 is not, for both numbers. As there must be at least
      // two, a deletion leaves one.
      can: ({ teacher }, [, from, to]) => {
        const count = macProgram(teacher)?.state.steps.length ?? 0
        return count > 1 && from <= count && to <= count && !isWaiting(teacher)
      },
      does: ({ teacher }, [button, from, to]) =>
        void macProgram(teacher)!.press(button, { from, to, title: `${from}${to}` }),
    }),
  ],
  rules: [
    {
      says: 'The class has the slides of PowerPoint as they are now',
      broken(lesson) {
        const addin = macProgram(lesson.teacher)
        if (addin?.state.show?.stage !== 'running' || lesson.teacher.route !== '/teacher') return undefined
        // A slide has a picture for each of its steps, and the last one is compared with the
        // class's cover.
        const own = addin.pictures().map(steps => steps.at(-1)!)
        const shown = classPictures(lesson)
        if (shown.length === 0) return undefined
        // For the message, each picture becomes its position in PowerPoint, counted from 1. If
        // PowerPoint has A, B, C and the class A, C, it says “1 3 of 3”. An unknown picture gives
        // 0 and is shown by its first ten characters instead.
        const numbers = shown.map(picture => own.indexOf(picture) + 1 || picture.slice(0, 10))
        return (
          (shown.length !== own.length || shown.some((picture, n) => picture !== own[n])) &&
          `it has ${numbers.join(' ')} of ${own.length}`
        )
      },
    },
  ],
}
