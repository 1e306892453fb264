/*
 * Plays one board from creation to saved cover, with a teacher and a student in the lesson. It
 * checks what the student receives live, then which calls are refused, and last what the timeline
 * has kept.
 */
import { expect, it } from 'vitest'
import { parseIncoming } from '@/shared/lesson-messages'
import { refusal } from '../../core/errors'
import { inLesson, useService } from '../../test-service'

useService()

const create = '/api/v3/lesson/share/create_board_cover'
const saveCover = '/api/v3/lesson/share/save_board_cover'

it('sends a board to the class stroke by stroke, and keeps it in the timeline with its cover', async () => {
  const teacher = await inLesson('陈志远', 'addin')
  const student = await inLesson('Priya Nair', 'student')
  const { boardId: boardid } = (await teacher.caller.post<{ boardId: string }>(create)).data
  const coords = [{ x: 1, y: 2, w: 4, h: 4, d: 1 }]
  const size = { devwidth: 800, devheight: 600 }
  teacher.line.send({ op: 'newboard', boardid, ...size })
  teacher.line.send({ op: 'touchdata', boardid, action: 'write', color: '#000000', coords, ...size })
  teacher.line.send({ op: 'boardclear', boardid })

  // Messages pass through the shared parser, so the expectations below describe its result and not
  // the raw message.
  const next = async (op: string) =>
    parseIncoming(JSON.stringify(await student.line.next(op)), student.lessonid)
  expect(await next('newboard')).toMatchObject({ board: { boardid, ...size } })
  expect(await next('touchdata')).toMatchObject({ draw: { type: 'draw', boardid, coords, ...size } })
  expect(await next('boardclear')).toMatchObject({ board: { action: 'clear', boardid } })

  const proxyData = { url: 'https://files.lumora.example/cover' }
  const refused = { code: refusal.notAllowed }
  // A student may not create a board, and a cover needs an id that the create call gave out.
  expect(await student.caller.post(create)).toMatchObject(refused)
  expect(await teacher.caller.post(saveCover, { boardId: '1', proxyData })).toMatchObject(refused)
  await teacher.caller.post(saveCover, { boardId: boardid, proxyData })
  // The saved cover is checked in the timeline, since saving it adds an entry there.
  student.line.send({ op: 'fetchtimeline', msgid: 1 })
  // An array must match in length too, so this also proves that the refused save left no entry.
  expect((await student.line.next('fetchtimeline'))['timeline']).toMatchObject([
    { type: 'event' },
    { action: 'new' },
    { action: 'write' },
    { action: 'clear' },
    { action: 'autosave', boardid, ...proxyData },
  ])
})
