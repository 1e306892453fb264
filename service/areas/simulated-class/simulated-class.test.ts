import { setTimeout } from 'node:timers/promises'
import { beforeEach, expect, it } from 'vitest'
import { control, inLesson, running, signedIn, useService } from '../../test-service'
import { areas } from '..'
import { classroomByCode } from '../classrooms/seed'
import type { Behaviour } from './student'

const timeout = 20_000
let heard: string[]
let ticks: number

const trial: Behaviour = student => {
  student.on('turnondanmu', async () => {
    const { data } = await student.phone.get<{ title: string }>('/api/v3/lesson/basic-info')
    heard.push(data.title)
  })
  student.every([5, 10], () => ticks++)
}
areas.push({ behaviours: { trial } })

useService()
beforeEach(() => {
  heard = []
  ticks = 0
})

const connected = (lessonId: string) =>
  running.service.editions
    .get(running.service.worldOf(0)!.host)!
    .sockets.in(lessonId)
    .filter(({ role }) => role === 'student')

it(
  'brings 500 different students into the lesson that is presented, and no more',
  { timeout: 60_000 },
  async () => {
    const { caller, lessonid } = await inLesson('陈志远', 'addin')
    expect(await control('class', { students: 500, behaviours: [] })).toMatchObject({
      joined: 500,
      refused: [],
    })
    expect(new Set(connected(lessonid).map(({ person }) => person!.name)).size).toBe(500)
    expect((await caller.get('/api/v3/lesson/checkin-list')).data).toMatchObject({ totalNum: 500 })
    expect((await control('class', { students: 1 })).status).toBe(400)
    expect(ticks).toBe(0)
  },
)

it('does what an area teaches it, also after a lost connection', { timeout }, async () => {
  const { lessonid: lessonId } = await inLesson('陈志远', 'addin')
  await control('class', { students: 3, behaviours: ['trial'] })
  await control('cut', { lessonId })
  await expect.poll(() => connected(lessonId).length, { timeout }).toBe(0)
  await expect.poll(() => connected(lessonId).length, { timeout }).toBe(3)
  await control('push', { lessonId, message: { op: 'turnondanmu' } })
  await expect.poll(() => heard, { timeout }).toEqual(Array(3).fill('第七讲 动量守恒'))
})

it('scans a changing code, and reports who was refused', async () => {
  const classroom = Object.assign(classroomByCode(running.service.worldOf(0)!, 'GLTJ01'), { limit: 2 })
  const lin = await signedIn('林晓燕')
  const { data } = await lin.post('/api/v3/lesson/add', { classroomId: classroom.id, qrCodeState: 1 })
  expect(await control('class', { lessonId: data['lessonId'], students: 3, behaviours: [] })).toMatchObject({
    joined: 2,
    refused: [expect.stringContaining('上限')],
  })
})

it.each(['class/stop', 'reset', 'end'])('goes quiet after %s', { timeout }, async how => {
  const { caller, lessonid } = await inLesson('陈志远', 'addin')
  await control('class', { students: 5, behaviours: ['trial'] })
  await expect.poll(() => ticks, { timeout }).toBeGreaterThan(10)
  await (how === 'end' ? caller.post('/api/v3/lesson/end') : control(how, {}))
  await expect.poll(() => connected(lessonid).length, { timeout }).toBe(0)
  const before = ticks
  await setTimeout(50)
  expect(ticks).toBe(before)
})
