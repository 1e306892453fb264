import { API } from '@/renderer/common/api'
import { callService, type CallFailure } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import type { LoginStatus } from './login-status'

/** Events that the poller reports to its owner. */
export type QrNews =
  /** Show this code. */
  | { kind: 'code'; picture: string }
  /** The phone has scanned and shows four digits, which `needCodeLogin` takes. */
  | { kind: 'scanned' }
  /** The phone has confirmed. */
  | { kind: 'signed-in' }
  | { kind: 'status'; status: LoginStatus }

interface PollerOptions {
  /** On a computer that several teachers share a scan alone doesn't sign in. */
  needCode: boolean
  /** Whether the QR code is visible. An expired code is replaced only if it is. */
  isShown: () => boolean
  callback: (news: QrNews) => void
}

/** Long-poll timeout. The service replies a little earlier, or when the code's state changes. */
const longPollTimeout = 70_200
/** How long a shared computer shows a code that nobody scans. */
const codeLife = 60_100
/** How long it waits for the digits after a scan. Nobody else can use the code then, and a student may have scanned it. */
const digitsLife = 120_000
const hasExpired = ({ code = 0 }: CallFailure) => [500, 50000, 50001].includes(code)

/**
 * QR login: fetches a code, polls until the phone has scanned it, and replaces an expired code a limited
 * number of times.
 */
export class QrLoginPoller {
  private readonly maxCountPrefetchesQR = 6
  private prefetchedQRTimes = 0
  private canPrefetchesQR = true
  /** Sent with the four digits. */
  private needCodeToken = ''
  private timer: number | undefined
  /** Aborted when the current code is dropped, so that late replies are ignored. */
  private current = new AbortController()

  constructor(private readonly options: PollerOptions) {}

  async init(): Promise<void> {
    this.clearLoginData()
    const { signal } = this.current
    const code = await this.fetchCode(signal)
    if (signal.aborted || !code) return

    this.prefetchedQRTimes += 1
    this.options.callback({ kind: 'code', picture: code.qrImage })
    eventBus.emit('LOGIN', { command: 'ResetQRCodeError' })
    if (this.options.needCode) {
      this.timer = window.setTimeout(() => this.refresh(), codeLife)
      await this.waitForScan(code.token, signal)
    } else {
      await this.waitForConfirmation(code.token, signal)
    }
  }

  refresh(): void {
    this.clearLoginData()
    if (this.options.isShown()) void this.init()
  }

  /** Signs in with the four digits that the phone shows. */
  needCodeLogin(code: string) {
    return callService('POST', API.loginWithCode, { token: this.needCodeToken, code })
  }

  /** Invalidates the current code. */
  clearLoginData(): void {
    window.clearTimeout(this.timer)
    this.needCodeToken = ''
    this.current.abort()
    this.current = new AbortController()
  }

  /** The window is visible again. */
  reStartPrefetchQR(): void {
    const limitReached = this.prefetchedQRTimes >= this.maxCountPrefetchesQR
    if (limitReached) this.prefetchedQRTimes = 0
    if (!limitReached && this.canPrefetchesQR) return
    this.canPrefetchesQR = true
    this.refresh()
  }

  /** The window is hidden: an expired code stays as it is. */
  stopPrefetchQR(): void {
    this.canPrefetchesQR = false
  }

  destroy(): void {
    this.clearLoginData()
  }

  private async fetchCode(signal: AbortSignal): Promise<{ qrImage: string; token: string } | undefined> {
    const reply = await callService('GET', API.login_pre_info, undefined, { signal })
    if (reply.ok || signal.aborted) return reply.data
    this.report('no-code')
    const { code, msg, message } = reply
    eventBus.emit('LOGIN', { command: 'FetchQRCodeError', val: { code, msg, message } })
    return undefined
  }

  private async waitForConfirmation(token: string, signal: AbortSignal): Promise<void> {
    const reply = await callService('POST', API.login, { token }, { timeout: longPollTimeout, signal })
    if (signal.aborted) return
    if (reply.ok) return this.options.callback({ kind: 'signed-in' })
    if (!hasExpired(reply)) return this.onPollFailure(reply)
    if (this.canPrefetchesQR && this.prefetchedQRTimes <= this.maxCountPrefetchesQR) this.replace()
    else this.report('expired')
  }

  private async waitForScan(token: string, signal: AbortSignal): Promise<void> {
    const reply = await callService('POST', API.waitForScan, { token }, { timeout: longPollTimeout, signal })
    if (signal.aborted) return
    if (reply.ok || reply.reason === 'refused') window.clearTimeout(this.timer)
    if (!reply.ok) return hasExpired(reply) ? this.replace() : this.onPollFailure(reply)
    this.needCodeToken = reply.data.token
    this.timer = window.setTimeout(() => this.refresh(), digitsLife)
    this.options.callback({ kind: 'scanned' })
  }

  private onPollFailure({ reason, status }: CallFailure): void {
    // A gateway timed out; by then the code has expired as well.
    if (status === 504) return this.replace()
    this.report('failed')
    if (reason === 'unreachable') eventBus.emit('LOGIN', { command: 'NetworkError' })
  }

  private replace(): void {
    this.report('refreshing')
    this.refresh()
  }

  private report(status: LoginStatus): void {
    this.options.callback({ kind: 'status', status })
  }
}

export const createQrLoginPoller = (options: PollerOptions) => new QrLoginPoller(options)
