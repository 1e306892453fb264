/*
 * Plays lives through from a teacher's call to a student's picture, with a tool pushing real video
 * or sound to the service. Each test enters a lesson as teacher and student, obtains a push
 * address and then checks the answers, the messages on the student's line and the streams over
 * HTTP.
 */
import type { PushRecord } from '@/shared/endpoints/live'
import type { IncomingMessage } from '@/shared/lesson-messages'
import { expect, it, onTestFinished } from 'vitest'
import { frameOf, liveState, pushWithTool, receivedFrame, receivedTone } from '../../../test/support/live'
import { control, inLesson, running, useService } from '../../test-service'

useService()

const calls = '/api/v3/lesson/live'
/**
 * The service hands out https addresses with its public host. Only the path is kept, so that the
 * request reaches the service under test.
 */
const local = (url: string) => running.address + new URL(url).pathname

async function lessonWithAddress(liveType: number) {
  const { caller } = await inLesson('陈志远', 'addin')
  const student = await inLesson('王梓涵', 'student')
  const { data: address } = await caller.post<PushRecord>(`${calls}/new/push-url`, { liveType })
  // Posts `stream` and `pushUrl` back just as `push-url` returned them, because `start-live`
  // compares both.
  async function start(wsPush = true) {
    const body = { liveType, wsPush, ...address }
    return (await caller.post<{ liveId: number }>(`${calls}/new/start-live`, body)).data.liveId
  }
  return { teacher: caller, student, address, start }
}

it('hands a push on in three definitions, as FLV and HLS, until the live ends', async () => {
  const { teacher, student, address, start } = await lessonWithAddress(2)
  const stopTool = pushWithTool(address.pushUrl)
  onTestFinished(stopTool)
  await expect.poll(() => receivedFrame(running)).toMatchObject({ width: 960, height: 540 })
  expect(await receivedTone(running)).toBe(440)

  const liveId = await start()
  const { streams, liveurl } = (await student.line.next('startlive')) as IncomingMessage<'startlive'>
  const frames = await Promise.all(streams!.flv!.map(({ url }) => frameOf(local(url))))
  // The order is that of `qualities`. The pushed 960x540 has the same shape as 480:270 and
  // 800:450, so scaling reaches both sizes exactly, and HIGH stays at 540.
  expect(frames.map(frame => frame?.height)).toEqual([270, 450, 540])
  expect(frames[0]!.color(0.1, 0.9)[1]).toBeGreaterThan(150)
  expect(await frameOf(local(liveurl!.hls!))).toMatchObject({ height: 540 })
  const info = await student.caller.get(`${calls}/get-info?live_id=${liveId}`)
  expect(info.data).toMatchObject({ type: 2, ...liveurl, adaptiveFlv: streams!.flv })

  await stopTool()
  // The live is still running when its publisher leaves, so the class hears of a lost push first
  // and of the end only after `stop-live`.
  expect(await student.line.next('livestatus')).toMatchObject({ status: -1 })
  expect(await teacher.post(`${calls}/new/stop-live`, { liveId })).toMatchObject({ code: 0 })
  expect(await student.line.next('endlive')).toMatchObject({ event: { code: 'LIVE_OFF' } })
  expect((await fetch(local(liveurl!.flv))).status).toBe(404)
})

it('keeps a replay-only live from the class', async () => {
  const { student, address, start } = await lessonWithAddress(1)
  onTestFinished(pushWithTool(address.pushUrl, { video: false }))
  await expect.poll(() => receivedTone(running)).toBe(440)
  const liveId = await start(false)

  expect((await student.caller.get(`${calls}/get-info?live_id=${liveId}`)).data).toBeNull()
  // The push is playable and the quality exists, so the 404 comes from `wsPush` being false.
  expect((await fetch(`${running.address}/play/${address.stream}/HIGH.flv`)).status).toBe(404)
  expect((await liveState(running)).pushes).toMatchObject([{ hasVideo: false }])
})

it('ties only an outside address to a lesson', async () => {
  const { teacher, student, address } = await lessonWithAddress(2)
  const pushUrl = String((await control('live/outside-address', {}))['pushUrl'])
  // What follows `/live/` is the stream's name, which mode 3 looks up.
  const roomCode = new URL(pushUrl).pathname.replace('/live/', '')
  // The refusals are, in order: no such room, a room that belongs to a lesson, an address cut off
  // before its query, and a student calling. The successful rows come last because each of them
  // starts a live.
  const rows = [
    [teacher, { mode: 3, roomCode: '' }, 50072],
    [teacher, { mode: 3, roomCode: address.stream }, 50072],
    [teacher, { mode: 4, pushUrl: pushUrl.split('?')[0] }, 50086],
    [student.caller, { mode: 4, pushUrl }, 50005],
    [teacher, { mode: 3, roomCode }, 0],
    [teacher, { mode: 4, pushUrl }, 0],
  ] as const
  for (const [caller, body, code] of rows) {
    expect(await caller.post(`${calls}/use-live-push-url`, body)).toMatchObject({ code })
  }
  // Both successes use the same stream, and the second ended the live of the first.
  expect((await liveState(running)).lives).toMatchObject([{ ended: true }, { ended: false }])
})
