import type { EnteredLesson } from '../../../service/pages/phone/service'
import type { IncomingMessage } from '@/shared/lesson-messages'
import { Line } from '../world/line'
import { fetchOver, networkOf } from '../world/network'
import type { SocketEnd } from '../world/sockets'
import type { World } from '../world/world'

const host = '127.0.0.1'

/** What the buttons of the roll call send. */
const ops = { 随机点名: 'callwakeup', 开始: 'callstart', 暂停: 'callpause', 关闭: 'closemask' } as const
export type PhoneButton = keyof typeof ops

/** A teacher's phone in a lesson, with a good line of its own. It shows the roll call, and is a remote for it and the slides. */
export class Phone {
  /** "none", "open", "rolling", or whoever was called. */
  rollCall = 'none'

  private constructor(
    private readonly socket: SocketEnd,
    private readonly lessonid: string,
  ) {
    socket.on('message', data => this.receive(JSON.parse(String(data)) as IncomingMessage))
  }

  /** Finds no lesson if that has just ended. */
  static async enter(
    { clock, chance, school }: World,
    name: string,
    inviteCode: string,
  ): Promise<Phone | undefined> {
    const network = networkOf(new Line(clock, chance.branch(), school))
    const headers: Record<string, string> = { 'content-type': 'application/json' }
    async function post<Reply>(path: string, body: object): Promise<Reply> {
      const request = fetchOver(network)(`https://${host}${path}`, {
        ...{ method: 'POST', headers, body: JSON.stringify(body) },
      })
      // Time passes only for as long as somebody waits for it.
      let reply: Reply | undefined
      void request.then(async response => (reply = (await response.json()) as Reply))
      while (!reply) await clock.pass(10)
      return reply
    }
    const person = [...school.service.worldOf(0)!.people.values()].find(one => one.name === name)!
    const { session } = await post<{ session: string }>('/phone/calls/sign-in', { personId: person.id })
    headers['x-phone-session'] = session
    const { data } = await post<{ data?: EnteredLesson }>('/api/v3/lesson/checkin', { inviteCode, source: 1 })
    if (!data) return undefined
    let socket: SocketEnd | undefined
    network.connect(`wss://${host}/wsapp/`, found => (socket = found))
    while (!socket) await clock.pass(10)
    const phone = new Phone(socket, data.lessonId)
    phone.send({ op: 'hello', userid: data.identityId, role: 'student', auth: data.lessonToken, version: 5 })
    return phone
  }

  private send(message: object): void {
    this.socket.send(JSON.stringify({ lessonid: this.lessonid, msgid: 1, ...message }))
  }

  private receive(message: IncomingMessage): void {
    if (message.op === 'callwokeup') this.rollCall = 'open'
    if (message.op === 'callstarted') this.rollCall = 'rolling'
    if (message.op === 'callpaused') this.rollCall = message.name ?? ''
    if (message.op === 'closemask' && message.type === 'call') this.rollCall = 'none'
  }

  control(button: PhoneButton): boolean {
    if (this.rollCall === 'none') return button === '随机点名'
    return button === '关闭' || button === (this.rollCall === 'rolling' ? '暂停' : '开始')
  }

  /** To the next slide, or back. */
  turn(button: '上一页' | '下一页'): void {
    this.send({ op: button === '下一页' ? 'next' : 'prev' })
  }

  press(button: PhoneButton): void {
    this.send({ op: ops[button], ...(button === '关闭' && { type: 'call' }) })
  }
}
