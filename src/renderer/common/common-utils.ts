/** Small stateless utilities for all pages. */

const fileUnits = [
  { unit: 'B', size: 1 },
  { unit: 'KB', size: 1024 },
  { unit: 'MB', size: 1024 ** 2 },
  { unit: 'GB', size: 1024 ** 3 },
]

/** "1.50KB". A unit is used from a tenth of it upwards, so 500 bytes are "0.49KB". */
export function formatFileSize(bytes: number): string {
  const { unit, size } = fileUnits.findLast(({ size }) => bytes >= size / 10) ?? fileUnits[0]!
  return (bytes / size).toFixed(2).replace('.00', '') + unit
}

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** Remaining time as "mm:ss" (minutes can exceed 59); at zero, the "time is up" text. */
export function formatCountdown(seconds: number): string {
  if (seconds <= 0) return window.i18n?.t('teacher.timeend') ?? ''
  return `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(Math.floor(seconds % 60))}`
}

/** Elapsed time as "hh:mm:ss". Fractions of a second are dropped. */
export function formatClock(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds))
  return [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60].map(twoDigits).join(':')
}

/** The same, without the hours during the first hour. */
export const formatDuration = (seconds: number): string => formatClock(seconds).replace(/^00:/, '')

/** "08:05" in local time; empty for an invalid date. */
export function formatHourMinute(date: unknown): string {
  if (!(date instanceof Date) || Number.isNaN(date.getTime())) return ''
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
}

const weekdays = {
  english: ['Sun', 'Mon', 'Tue', 'Wed', 'Thur', 'Fri', 'Sat'],
  chinese: ['周日', '周一', '周二', '周三', '周四', '周五', '周六'],
}

/** Short name of a weekday, 0 for Sunday. */
export function weekdayName(day: number, english = false): string {
  return weekdays[english ? 'english' : 'chinese'][day] ?? ''
}

/** Red, green, blue and, for colours that have one, the opacity from 0 to 100. */
export function hexToRgba(colour: string): [number, number, number, number | ''] {
  let digits = colour.includes('#') ? colour.slice(1) : colour
  if (digits.length === 3) digits = digits.replace(/./g, '$&$&')
  const byte = (index: number) => parseInt(digits.slice(2 * index, 2 * index + 2), 16)
  return [byte(0), byte(1), byte(2), digits.length > 6 ? Math.round((byte(3) / 255) * 100) : '']
}

/** The factor by which a canvas must exceed its CSS size to look sharp. */
export function getPixelRatio(): { sx: number; sy: number; scaled: boolean } {
  const ratio = window.devicePixelRatio || 1
  return { sx: ratio, sy: ratio, scaled: ratio !== 1 }
}

export const sleep = (ms: number) => new Promise<void>(done => setTimeout(done, ms))

const probe = '__some_random_key_you_are_not_going_to_use__'

/** Whether the storage is writable: false when it is full or blocked. */
export function storageAvailable(storage: Storage): boolean {
  try {
    storage.setItem(probe, probe)
    storage.removeItem(probe)
    return true
  } catch {
    return false
  }
}

export const isPngOrJpeg = (file: File): boolean => /^[^/]*\/[^/]*(png|jpe?g)[^/]*$/.test(file.type)

/** Converts a base64 data URL, such as a canvas returns, to a file. */
export function dataURLtoFile(dataURL: string, fileName: string): File {
  const [, type, content] = /^data:([^;,]*)[^,]*;base64,(.*)$/s.exec(dataURL) ?? []
  if (content === undefined) throw new Error('dataURLtoFile needs a base64 data address')
  return new File([Uint8Array.from(atob(content), sign => sign.charCodeAt(0))], fileName, { type })
}

/** Rejects with the HTTP status as `code`, which is empty if there was no response. */
export async function fetchBytes(url: string): Promise<Uint8Array> {
  const answer = await fetch(url).catch(() => undefined)
  const bytes = answer?.status === 200 ? await answer.arrayBuffer().catch(() => undefined) : undefined
  if (bytes) return new Uint8Array(bytes)
  throw { code: answer && answer.status !== 200 ? answer.status : '', msg: '' }
}

/** Adds a script to the page. Only files shipped with the client are loaded, never code from elsewhere. */
export async function loadScript(url: string): Promise<Event> {
  const address = new URL(url, document.baseURI)
  // Pages are three folders down, in out/renderer/PAGE.
  if (!address.href.startsWith(new URL('../../../', location.href).href))
    throw new Error(`Not a file of this client: ${address.href}`)
  return new Promise((resolve, reject) => {
    const script = document.createElement('script')
    script.src = address.href
    script.onload = resolve
    script.onerror = () => reject(new Error('加载失败'))
    document.body.append(script)
  })
}
