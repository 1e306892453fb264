import { TranscodingStatus } from '@/shared/director-constants'
import type { DirectorSetting, RecordDisk, RecordingOutcome, Transcoding } from '@/shared/records/director'
import { existsSync } from 'node:fs'
import { rename, rm, stat, statfs } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { runFfmpeg, type Ffmpeg } from '../ffmpeg'
import { fillGaps, startWebmPush } from '../recording/webm-push'
import { getFilePath, mp4PathOf, RecordingFile, recordingName } from './recording-file'

/** How long ffmpeg may leave input unread before its push counts as stalled. */
const stallTime = 10_000

const diskCheckInterval = 5000
/** What is left for a teacher who is warned: some ten minutes of the recording and its copy. */
const diskReserve = 200 * 1024 * 1024

async function freeSpace(path: string): Promise<number> {
  const { bavail, bsize } = await statfs(dirname(path))
  return bavail * bsize
}

interface NewRecording {
  folder: string
  title: string
  startTime: number
  rtmpUrl?: string
  onPushFailed: () => void
  onPushStalled: (isStalled: boolean) => void
  onDisk: (disk: RecordDisk) => unknown
}

export interface Recording {
  write: (bytes: Uint8Array) => void
  /** Resolves when the transcoding is over. Call it once. */
  end: () => Promise<void>
  /** Waits for the end. */
  outcome: () => Promise<RecordingOutcome>
}

interface Entry {
  file: RecordingFile
  /** From its end on. */
  transcoding?: Transcoding
}

/** The director's recordings of this run of the client, each from its first piece to its MP4 file. */
export class Recordings {
  /** By path. Those that are not done outlast the next recordings, so that the teacher can still save them. */
  private readonly list = new Map<string, Entry>()

  constructor(private readonly report: (changes: Partial<DirectorSetting>) => void) {}

  /** Some pieces of an ended recording are still in memory only. */
  get hasUnsaved(): boolean {
    return [...this.list.values()].some(({ file, transcoding }) => transcoding && !file.isWhole)
  }

  /** Before a new recording. */
  forgetDone(): void {
    for (const [path, { transcoding }] of this.list)
      if (transcoding?.status === TranscodingStatus.SUCCEEDED) this.list.delete(path)
    this.report({ transcodings: this.transcodings() })
  }

  private transcodings(): Transcoding[] {
    return [...this.list].map(
      ([path, { transcoding }]) => transcoding ?? { status: TranscodingStatus.NONE, path: mp4PathOf(path) },
    )
  }

  /** Throws if the address is not an RTMP address. */
  begin({ folder, title, startTime, rtmpUrl, onPushFailed, onPushStalled, onDisk }: NewRecording): Recording {
    const path = getFilePath(folder, recordingName(title, startTime), taken => this.list.has(taken))
    const push: Ffmpeg | undefined = rtmpUrl ? startWebmPush(rtmpUrl) : undefined
    void push?.ended.then(reason => reason === 'stopped' || onPushFailed())
    const file = new RecordingFile(path)
    this.list.set(path, { file })
    // If the client is killed, the next start finds it there.
    this.report({ transcodings: this.transcodings() })
    let readTime = Date.now()
    let isStalled = false
    let unread = 0

    /** A dead network does not end ffmpeg for minutes: it only stops reading. */
    function checkPush(): void {
      const backlog = push?.backlog() ?? 0
      if (!backlog || backlog < unread) readTime = Date.now()
      const isLate = Date.now() - readTime > stallTime
      if (isLate !== isStalled) onPushStalled((isStalled = isLate))
    }

    let disk: RecordDisk = 'ok'
    let checkTime = 0

    async function checkDisk(): Promise<void> {
      if (Date.now() - checkTime < diskCheckInterval) return
      checkTime = Date.now()
      const isLow = (await freeSpace(path).catch(() => Infinity)) < file.size + diskReserve
      const current = file.isFailing ? 'blocked' : isLow ? 'low' : 'ok'
      if (current !== disk) onDisk((disk = current))
    }

    return {
      write(bytes) {
        file.appendMedia(bytes)
        void checkDisk()
        checkPush()
        push?.write(bytes)
        unread = push?.backlog() ?? 0
      },
      end: async () => {
        // Also without a single piece: that fails, and the teacher must know that there is no file.
        await Promise.all([push?.stop(), this.transcode(file)])
      },
      outcome: async () => {
        await file.ended
        if (!file.size) return 'nothing recorded'
        return file.isWhole ? 'saved' : 'not saved'
      },
    }
  }

  /** Transcodes what has failed in the client's last run, or was still recorded or transcoded at its end. */
  async resume(transcodings: Transcoding[]): Promise<void> {
    this.report({ transcodings: [] })
    const resumed = transcodings.map(({ status, path }) => {
      const recorded = path.replace(/\.mp4$/, '.webm')
      if (status === TranscodingStatus.SUCCEEDED || existsSync(path) || !existsSync(recorded))
        return undefined
      return this.transcode(new RecordingFile(recorded, true))
    })
    await Promise.all(resumed)
  }

  /** In the folder that is chosen now. Rejects for any path but that of a recording whose transcoding has failed. */
  async retry(filePath: string, folder: string): Promise<void> {
    const entry = this.list.get(filePath)
    if (entry?.transcoding?.status !== TranscodingStatus.FAIL)
      throw new Error('not a recording that waits for its transcoding')
    const { file } = entry
    const path = getFilePath(folder, basename(filePath, '.webm'), taken => this.list.has(taken))
    if (dirname(path) !== dirname(filePath)) {
      // Another drive takes minutes.
      this.show(filePath, file, { status: TranscodingStatus.TRANSCODING, path: mp4PathOf(filePath) })
      await file.moveTo(path).then(
        () => this.list.delete(filePath),
        error => console.error('[retry] exception:%s', error),
      )
    }
    await this.transcode(file)
  }

  private show(filePath: string, file: RecordingFile, transcoding: Transcoding): void {
    this.list.set(filePath, { file, transcoding })
    this.report({ transcoding, transcodings: this.transcodings() })
  }

  private async transcode(file: RecordingFile): Promise<void> {
    const originFilePath = file.path
    const report = (transcoding: Transcoding) => this.show(originFilePath, file, transcoding)
    const path = mp4PathOf(originFilePath)
    // If the client exits meanwhile, no MP4 is left that can't be played.
    const unfinishedPath = `${path}.part`
    const args = [
      '-v',
      'error',
      '-y',
      '-i',
      originFilePath,
      '-vcodec',
      'copy',
      ...fillGaps,
      '-f',
      'mp4',
      unfinishedPath,
    ]
    console.log('originFilePath:', originFilePath, 'mp4FilePath:', path)
    console.log(`[${String(new Date())}] 转码开始 !`, 'commandLine: ffmpeg', args.join(' '))
    report({ status: TranscodingStatus.TRANSCODING, path })
    try {
      await file.saveMedia()
      await runFfmpeg(args)
      await rename(unfinishedPath, path)
    } catch (error) {
      console.error('error: %s', (error as Error).message)
      await rm(unfinishedPath, { force: true }).catch(() => {})
      const needed = Math.max(file.size, (await stat(originFilePath).catch(() => undefined))?.size ?? 0)
      const isDiskFull = (await freeSpace(originFilePath).catch(() => Infinity)) < needed
      return report({
        status: TranscodingStatus.FAIL,
        path,
        originFilePath,
        ...(isDiskFull && { isDiskFull }),
        ...(!file.isWhole && { isUnsaved: true }),
      })
    }
    console.log(`[${String(new Date())}] 转码完成 !`)
    report({ status: TranscodingStatus.SUCCEEDED, path })
  }
}
