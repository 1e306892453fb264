import type { PipeMessage } from '@/shared/addin-frames'
import { launchAddin, type RunningAddin } from '../../scripts/launch-addin'
import type { AddinState, Button, ButtonOptions } from '../../stand-ins/addin/state'
import type { ClientUnderTest } from './client'
import type { Lesson } from './lesson'
import { School } from './school'
import { waitFor } from './waiting'

export { slideNumbers } from '../../stand-ins/addin/deck/deck'

/** The colour of the first slide. */
export const titleSlide = '#12355b'

export interface Show extends Lesson {
  addin: AddinUnderTest
}

/** The stand-in presentation program with its add-in. Get one from the fixture `inShow` or from the rig. */
export class AddinUnderTest {
  private running!: RunningAddin

  constructor(
    private readonly client: ClientUnderTest,
    private readonly hasWindow: boolean,
  ) {}

  async start(): Promise<void> {
    const { launched: client, service } = this.client
    this.running = await launchAddin({ client, service, window: this.hasWindow })
  }

  stop = () => this.running.stop()

  async kill(): Promise<void> {
    this.running.process.kill('SIGKILL')
    await this.running.ended
  }

  /** Makes one of the calls that stand-ins/addin/README.md lists. */
  async call<T = unknown>(name: string, body?: object): Promise<T> {
    const post = {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    }
    const response = await fetch(`${this.running.address}/${name}`, body && post)
    if (!response.ok) throw new Error(`The add-in refused ${name}: ${await response.text()}`)
    return (await response.json()) as T
  }

  /** The picture of a slide, counted from 1, after all its build steps. */
  async picture(slide: number): Promise<string> {
    const { steps } = await this.state()
    return (await fetch(`${this.running.address}/slides/${slide}-${steps[slide - 1]}.svg`)).text()
  }

  press = (button: Button, options: ButtonOptions = {}) => this.call('press', { button, ...options })

  /** Sends messages to the client, all in one chunk. */
  send = (...messages: PipeMessage[]) => this.call('send', { messages })

  /** Writes each chunk to the pipe as it is. */
  raw = (...chunks: Uint8Array[]) =>
    this.call('raw', { chunks: chunks.map(c => Buffer.from(c).toString('base64')) })

  state = () => this.call<AddinState>('state')

  /** What the client has sent so far, oldest first; with `op` only those messages. */
  async received(op?: string): Promise<PipeMessage[]> {
    return (await this.call<PipeMessage[]>('received')).filter(message => !op || message.op === op)
  }

  until = (condition: (state: AddinState) => unknown) =>
    waitFor(
      () => this.state().then(state => condition(state) && state),
      String(condition),
    ) as Promise<AddinState>

  /** On the page that "start-lesson" has opened: opens a class of this course, and leaves the waiting room for the show. */
  async openClass(course: string): Promise<void> {
    const { page, button } = this.client
    await page.getByRole('combobox', { name: '课程' }).click()
    await page.getByRole('option', { name: course }).click()
    await button('开启授课').click()
    await button('开始上课').click()
    await page.locator('#J_addin').waitFor()
  }

  /** Starts the slide show of the client's lesson, and leaves the waiting room for it. 2 is a second presentation. */
  async startShow(presentation = 1): Promise<void> {
    await this.until(state => state.lessonId)
    await this.press('start-show', { presentation })
    const { presentationId } = await this.until(state => state.show?.stage === 'ready')
    await this.relayed('presentation', presentationId)
    await this.press('enter-show')
    await this.client.page.locator('#J_addin').waitFor()
  }

  /** Turns to a slide, counted from 1, and waits until the client has passed it on. Returns the slide's id. */
  async goTo(slide: number, presentation?: number): Promise<string> {
    await this.press('go-to', { to: slide, presentation })
    const id = (await this.state()).slideIds[slide - 1]!
    await this.relayed('slideid', id)
    await waitFor(async () => ((await this.client.state())['lesson'] as { si?: number }).si === slide)
    return id
  }

  /** Waits until the service has seen a socket message with this field. */
  private relayed(field: string, value: unknown): Promise<unknown> {
    const text = JSON.stringify({ [field]: value }).slice(1, -1)
    const school = new School(this.client.service)
    return waitFor(
      async () => JSON.stringify(await school.log(0, 'in')).includes(text),
      `a message with ${text}`,
    )
  }
}
