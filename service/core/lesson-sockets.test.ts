import { describe, expect, it } from 'vitest'
import { inLesson, pellow, running, useService } from '../test-service'

useService()

describe('the lesson socket', () => {
  it('relays within the lesson, to the others, in order, and ends with it', async () => {
    const chen = await inLesson('陈志远', 'addin')
    const mia = await inLesson('王梓涵', 'student')
    const elsewhere = await inLesson('王梓涵', 'student', { host: pellow })
    for (let to = 1; to <= 50; to++) {
      chen.line.send({ op: 'videocontrol', lessonid: chen.hello.lessonid, to })
    }
    chen.line.send({ op: 'showfinished', lessonid: chen.hello.lessonid })
    await mia.line.next('showfinished')
    await chen.caller.post('/api/v3/lesson/end')
    await mia.line.next('lessonfinished')
    const seen = mia.line.messages.filter(({ op }) => op === 'videocontrol').map(message => message['to'])
    expect(seen).toEqual(Array.from({ length: 50 }, (_none, n) => n + 1))
    const others = [...chen.line.messages, ...elsewhere.line.messages].map(({ op }) => op)
    expect(others).not.toContain('videocontrol')
  })

  it('lets one client of a teacher speak: the one that checked in last, even when the other comes back', async () => {
    const office = await inLesson('陈志远', 'addin')
    const hall = await inLesson('陈志远', 'addin')
    expect(await office.line.next('deprive')).toMatchObject({ userid: hall.hello.userid })
    office.line.socket.terminate()
    const again = await office.caller.join(office.hello)
    await again.next('deprive')
    expect(hall.line.messages.map(({ op }) => op)).toEqual(['hello'])
  })

  it('names the presenter, and disconnects anybody who has not checked in', async () => {
    const chen = await inLesson('陈志远', 'addin')
    const zhao = await inLesson('赵敏', 'student')
    zhao.line.send({ op: 'detectlesson', lessonid: zhao.hello.lessonid })
    expect(await zhao.line.next('detectlesson')).toMatchObject({
      addinuid: chen.hello.userid,
      addinname: '陈志远',
    })

    const forged = await zhao.caller.join({ ...zhao.hello, userid: chen.hello.userid })
    const code = await new Promise(resolve => forged.socket.once('close', resolve))
    expect(code).toBe(1008)
  })
})

describe('who may send an op', () => {
  const cases = [
    { who: 'the presenter', person: '陈志远', role: 'addin', op: 'forcequit', arrives: true },
    { who: 'a student', person: '王梓涵', role: 'student', op: 'forcequit', arrives: false },
    {
      who: 'a student who claims to present',
      person: '王梓涵',
      role: 'addin',
      op: 'forcequit',
      arrives: false,
    },
    { who: 'a watching teacher', person: '陈志远', role: 'student', op: 'turnondanmu', arrives: false },
    { who: 'a student', person: '王梓涵', role: 'student', op: 'deprive', arrives: false },
    { who: 'a watching teacher', person: '陈志远', role: 'student', op: 'deprive', arrives: true },
  ] as const
  it.each(cases)('$op from $who arrives: $arrives', async ({ person, role, op, arrives }) => {
    const receiver = await (op === 'deprive' ? inLesson('陈志远', 'addin') : inLesson('李沐阳', 'student'))
    const { line, lessonid } = await inLesson(person, role)
    line.send({ op, lessonid })
    // A round trip on each socket, so that the message has been handled and delivered.
    for (const one of [line, receiver.line]) {
      one.send({ op: 'detectlesson', lessonid })
      await one.next('detectlesson')
    }
    expect(receiver.line.messages.some(message => message.op === op)).toBe(arrives)
    expect(running.service.journal.read().some(entry => 'refused' in entry)).toBe(!arrives)
  })
})
