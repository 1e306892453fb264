/** A 720p live. Takes eleven minutes, because its sound is compared after one minute and after ten. */
import { execFile, spawn } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import type { Page } from 'playwright-core'
import { openVideoDialog, startVideoLive } from '../../test/support/video-live'
import type { ClientUnderTest } from '../../test/support/client'
import { liveState } from '../../test/support/live'
import { cameraArgs } from '../../test/support/media'
import { Rig } from '../../test/support/rig'
import { processorTime, processorTimeOf, ratio, type Bench, type Figure } from './measure'

const run = promisify(execFile)
const framesPerSecond = 15
const measuredTime = 10_000

export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
  try {
    const screen = await rig.screen()
    const client = await rig.inLesson({ args: await cameraArgs('red') })
    const useSignal = await prepareSignal(client.page)
    const dialog = await openVideoDialog(client)
    await dialog.locator('.live-definition button').click()
    await dialog.getByRole('option', { name: '720P' }).click()
    await startVideoLive(client, dialog)
    const started = Date.now()
    const pushed = async () => (await liveState(service)).pushes[0]!
    await sleep(3000)
    const first = await pushed()

    const plain = await startPlainPush(rig, screen.env.DISPLAY)
    const withCamera = await compareTime(client, plain.pid)
    await client.button('摄像头').first().click()
    const screenOnly = await compareTime(client, plain.pid)
    plain.kill('SIGKILL')
    await client.button('摄像头').first().click()

    await useSignal()
    const lags: string[] = []
    for (const seconds of [60, 600]) {
      await sleep(Math.max(started + 1000 * seconds - Date.now(), 0))
      lags.push(`${await soundLag(service.address)} ms after ${seconds} s`)
    }
    const last = await pushed()
    const due = Math.round(((last.times.video - first.times.video) * framesPerSecond) / 1000)
    const dropped = Math.max(due - (last.frames - first.frames), 0)

    return [
      {
        what: 'Processor time in 10 s of a 720p live, against ffmpeg alone grabbing and pushing the same screen',
        measured: ratio(screenOnly),
        wanted: 'at most 2 times',
      },
      {
        what: 'The same with the camera on and floating, which ffmpeg does not have',
        measured: ratio(withCamera),
      },
      {
        what: 'Frames that do not reach the receiver',
        measured: `${((100 * dropped) / due).toFixed(1)} % (${dropped} of ${due})`,
        wanted: 'under 2 %',
      },
      {
        what: 'A beep after its flash on the screen, at the receiver (mean of about 20)',
        measured: lags.join(', '),
        wanted: 'the same within a frame (67 ms)',
      },
    ]
  } finally {
    await rig.stop()
  }
}

/** ffmpeg alone, with the live's size, rates and key frames. */
async function startPlainPush(rig: Rig, display: string) {
  const { pushUrl } = await rig.school.control('live/outside-address')
  const args = [
    `-v error -f x11grab -framerate ${framesPerSecond} -i ${display} -re -f lavfi -i sine=440:r=44100`,
    `-vf scale=1280:720 -pix_fmt yuv420p -c:v libx264 -preset veryfast -tune zerolatency -b:v 2000k -g 15`,
    '-c:a aac -ac 2 -b:a 128k -f flv',
  ].flatMap(part => part.split(' '))
  const ffmpeg = spawn('ffmpeg', [...args, String(pushUrl)], { stdio: 'ignore' })
  rig.onStop(() => ffmpeg.kill('SIGKILL'))
  return ffmpeg
}

/** Both run at the same time, so they see the same screen and the same load. */
async function compareTime(client: ClientUnderTest, plainPid?: number) {
  const { stdout: ownFfmpeg } = await run('pgrep', [
    '-x',
    'ffmpeg',
    '-P',
    String(client.launched.process.pid),
  ])
  const read = async () => ({
    ours: (await processorTime(client)) + (await processorTimeOf(Number(ownFfmpeg))),
    baseline: await processorTimeOf(plainPid),
  })
  await sleep(3000)
  const before = await read()
  await sleep(measuredTime)
  const after = await read()
  return { ours: after.ours - before.ours, baseline: after.baseline - before.baseline }
}

/**
 * The returned function replaces the microphone by one that beeps whenever the middle of the screen flashes.
 * The engine takes it for a device that was unplugged, and opens the next.
 */
async function prepareSignal(page: Page): Promise<() => Promise<void>> {
  const microphone = await page.evaluateHandle(() => {
    const microphone: { opened?: MediaStreamTrack; next?: MediaStream } = {}
    const getUserMedia = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async constraints => {
      if (constraints?.video) return getUserMedia(constraints)
      const stream = microphone.next ?? (await getUserMedia(constraints))
      microphone.opened = stream.getAudioTracks()[0]
      return stream
    }
    return microphone
  })
  return () =>
    microphone.evaluate(microphone => {
      const context = new AudioContext()
      const tone = new OscillatorNode(context)
      const volume = new GainNode(context, { gain: 0 })
      const output = context.createMediaStreamDestination()
      tone.connect(volume).connect(output)
      tone.start()
      const lamp = document.body.appendChild(document.createElement('div'))
      lamp.style.cssText = 'position: fixed; inset: 35%; z-index: 9999; background: black'
      let isOn = false
      // No multiple of a frame's time, so that the flashes fall on all of its phases.
      setInterval(() => {
        isOn = !isOn
        volume.gain.value = isOn ? 0.5 : 0
        lamp.style.background = isOn ? 'white' : 'black'
      }, 710)
      microphone.next = output.stream
      microphone.opened!.dispatchEvent(new Event('ended'))
    })
}

/** How much later than its flash a beep is in the received stream, in milliseconds, on average over 30 s. */
async function soundLag(serviceAddress: string): Promise<number> {
  const { stderr } = await run('ffmpeg', [
    ...['-nostats', '-analyzeduration', '200000', '-i', `${serviceAddress}/_control/live/received.flv`],
    ...'-t 30 -vf crop=64:64,blackdetect=d=0.2 -af silencedetect=n=0.05:d=0.2 -f null -'.split(' '),
  ])
  // The last of each is the end of the sample.
  const timesOf = (pattern: RegExp) =>
    [...stderr.matchAll(pattern)].map(match => 1000 * Number(match[1])).slice(0, -1)
  const flashes = timesOf(/black_end:([\d.]+)/g)
  const lags = timesOf(/silence_end: ([\d.]+)/g).map(
    beep =>
      flashes.map(flash => beep - flash).sort((one, other) => Math.abs(one) - Math.abs(other))[0] ?? NaN,
  )
  // Each is off by up to a frame. The extremes are flashes and beeps that were missed.
  const usual = lags.sort((one, other) => one - other).slice(2, -2)
  return Math.round(usual.reduce((sum, lag) => sum + lag, 0) / usual.length)
}
