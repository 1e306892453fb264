import { TrackEvent } from '@/shared/constants'
import { packageManifest } from '@/shared/manifest'
import { maskSecrets } from '@/shared/mask-secrets'
import type { Router } from 'vue-router'
import { API, getApiHost } from './api'
import { bridge } from './bridge'
import { callService } from './call-service'
import { session } from './session'

type Properties = Record<string, unknown>

interface LogRecord {
  platform: 2
  terminal_type: 'win_desktop' | 'mac_desktop'
  time: number
  language: string
  /** The device; `distinct_id` is the user, or the device while nobody has signed in. */
  original_id: string
  distinct_id: string | number
  event: string
  os: 'Windows' | 'MacOS'
  os_version: string
  app_version: string
  properties: Properties
}

/** Fields that a caller overrides. */
type Fields = Partial<LogRecord>

interface TrackRecord {
  uip: ''
  data: LogRecord
  ts_ms: number
}

/** The record built by the last page view or start-up report; clicks and events reuse it. */
let log: LogRecord | undefined

const keptLog = (): LogRecord =>
  (log ??= {
    platform: 2,
    terminal_type: bridge.platform === 'darwin' ? 'mac_desktop' : 'win_desktop',
    time: Date.now(),
    language: 'zh_CN',
    original_id: deviceId(),
    distinct_id: '',
    event: TrackEvent.PV,
    os: bridge.platform === 'darwin' ? 'MacOS' : 'Windows',
    os_version: '',
    app_version: packageManifest.version,
    properties: {},
  })

/** Usage reports. They are fire-and-forget: failures are ignored. */
export const trackReporter = {
  getUserId(source: { userId?: string | number } = {}): string | number | undefined {
    return source.userId ?? session.userId ?? storedUserId()
  },

  /** Rebuilds the record for the current page. */
  initLog(source?: { userId?: string | number }): LogRecord {
    const kept = keptLog()
    log = {
      ...kept,
      time: Date.now(),
      distinct_id: trackReporter.getUserId(source) ?? kept.original_id,
      language: window.i18n?.locale.value ?? 'zh_CN',
      properties: {
        os: kept.os,
        os_version: kept.os_version,
        app_version: kept.app_version,
        user_agent: navigator.userAgent,
        page_name: document.title,
        host: getApiHost(),
        url: maskSecrets(location.href),
        referer: maskSecrets(document.referrer),
        original_referrer: maskSecrets(document.referrer),
      },
    }
    return log
  },

  /** A page view. */
  reportLog(source?: { userId?: string | number }): void {
    send(trackReporter.initLog(source))
  },

  /** A pressed button, named by `button_name` of the fields or of their properties. */
  reportClickLog(fields?: Fields & Properties): void {
    if (!fields) return
    const kept = keptLog()
    const properties = { ...kept.properties, ...fields.properties }
    send({ ...kept, ...fields, properties, event: TrackEvent.CLICK })
  },

  /** How long the client or the add-in took to start. */
  reportStartupTimeLog(fields?: Fields): void {
    const built = trackReporter.initLog()
    if (!fields) return
    const sent = send({ ...built, ...fields, event: TrackEvent.APPSTART })
    console.log('reportStartupTimeLog:', JSON.stringify(sent))
  },

  /** Anything else; `event` names it. */
  reportEventLog(fields?: Fields & { event: string }): void {
    if (!fields) return
    const kept = keptLog()
    const { host, url, user_agent } = kept.properties
    const agent = fields.event === 'ai_agent_hb' ? { ua: user_agent } : { user_agent }
    const properties = fields.properties ? { host, url, ...agent, ...fields.properties } : kept.properties
    send({ ...kept, ...fields, properties })
  },
}

/** Reports every page that stays open for a second. */
export function trackPageViews(router: Router): void {
  let known: Promise<void> | undefined
  const report = async () => {
    await (known ??= readSystemVersion())
    trackReporter.reportLog()
  }
  router.afterEach(() => void setTimeout(report, 1000))
}

/** Also creates the installation's id, and logs the system and the client's version. */
export async function readSystemVersion(): Promise<void> {
  const version = await bridge.invoke('system-version').catch(() => '')
  const kept = keptLog()
  kept.os_version = version
  console.log('OS:', kept.os, 'OS Version:', kept.os_version, 'App Version:', kept.app_version)
}

function send(data: LogRecord): TrackRecord {
  const now = Date.now()
  const record: TrackRecord = { uip: '', data: { ...data, time: now }, ts_ms: now }
  void callService('POST', API.track, record)
  return record
}

function storedUserId(): string | number | undefined {
  try {
    return JSON.parse(localStorage.getItem('user') ?? 'null')?.id
  } catch {
    return undefined
  }
}

function deviceId(): string {
  const stored = localStorage.getItem('_uuid')
  if (stored) return stored
  const id = newDeviceId()
  try {
    localStorage.setItem('_uuid', id)
  } catch {
    // The storage is full: the next window makes its own id.
  }
  return id
}

/** 36 hexadecimal digits; the 15th is "4", every sixth or so is one of 8, 9, a and b. */
function newDeviceId(): string {
  const digits = Array.from(crypto.getRandomValues(new Uint8Array(36)), byte => byte % 16)
  digits[14] = 4
  for (const place of [5, 11, 18, 24, 30]) digits[place] = 8 + (digits[place]! % 4)
  return digits.map(digit => digit.toString(16)).join('')
}
