import type { Sends } from '@/shared/channels'
import { packageManifest } from '@/shared/manifest'
import { maskSecrets } from '@/shared/mask-secrets'
import log from 'electron-log/node'
import { renameSync } from 'node:fs'
import { cpus, freemem, totalmem } from 'node:os'
import { join, parse } from 'node:path'
import { formatWithOptions } from 'node:util'

const maxFileSize = 512 * 1024

interface LogFile {
  write(level: 'info' | 'error' | 'debug', ...data: unknown[]): void
  /** Sets the lowest level that is written. */
  setLevel(level: 'info'): void
}

export interface LogFiles {
  main: LogFile
  /** All pages write here, through the main process, so their lines don't interleave. */
  renderer: LogFile
}

/** Opens "main.log" and "renderer.log" in a folder. A file that grows too large is rotated. */
export function openLogFiles(folder: string): LogFiles {
  return {
    main: openLogFile(join(folder, 'main.log'), archiveDate),
    renderer: openLogFile(join(folder, 'renderer.log'), now => `${archiveDate(now)}${now.getTime()}`),
  }
}

function openLogFile(path: string, archiveSuffix: (now: Date) => string): LogFile {
  const logger = log.create({ logId: path })
  const { file, console: screen } = logger.transports
  screen.level = false
  // Otherwise the library looks for a package.json, and silently writes nothing if it finds none.
  file.setAppName(packageManifest.name)
  file.resolvePathFn = () => path
  file.maxSize = maxFileSize
  // With "{level}]" the library would pad short level names with spaces.
  file.format = '[{y}-{m}-{d} {h}:{i}:{s}.{ms}] [{level}{scope}] {text}'
  // Replaces the library's last transform, which drops repeated references in an object.
  const asText = ({ data }: { data: unknown[] }) => maskSecrets(formatWithOptions({ depth: 5 }, ...data))
  file.transforms.splice(-1, 1, asText as never)
  file.archiveLogFn = () => {
    const { dir, name, ext } = parse(path)
    try {
      renameSync(path, join(dir, `${name}.old${archiveSuffix(new Date())}${ext}`))
    } catch (error) {
      // Logging to the console would recurse, because the file is still too large.
      process.stderr.write(`归档日志 error ${String(error)}\n`)
    }
  }
  return {
    write: (level, ...data) => logger[level](...data),
    setLevel: level => (file.level = level),
  }
}

/** Month and day without leading zeros. */
const archiveDate = (now: Date) => `${now.getFullYear()}${now.getMonth() + 1}${now.getDate()}`

let files: LogFiles | undefined

/** From here on, what the main process writes to its console also goes to its log file. */
export function startLogs(folder: string): void {
  files = openLogFiles(folder)
  copyConsole(files.main)
  setTimeout(describeMachine, 3000).unref()
}

function copyConsole(file: LogFile): void {
  // A closed terminal must not crash the client or fill the log with write errors.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
  for (const [method, level] of [
    ['log', 'info'],
    ['error', 'error'],
    ['debug', 'debug'],
  ] as const) {
    const write = console[method]
    console[method] = (...data: unknown[]) => {
      write.apply(console, data)
      file.write(level, ...data)
    }
  }
}

/** Writes CPU and memory details to the pages' log; pages can't read them. */
function describeMachine(): void {
  const lines = [
    'CPU信息：',
    `物理 CPU数量： ${cpus().length}`,
    '内存信息：',
    `总内存大小（字节）： ${totalmem()}`,
    `空闲内存大小（字节）： ${freemem()}`,
  ]
  for (const text of lines) writePageLine({ level: 'info', text })
}

export const writePageLine = ({ level, text }: Sends['renderer-log']): void =>
  files?.renderer.write(level === 'error' ? 'error' : 'info', String(text))

/** After the first update check, the main process's log leaves out debug lines. */
export const leaveOutDebugLines = (): void => files?.main.setLevel('info')
