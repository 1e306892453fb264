import { API } from '@/renderer/common/api'
import { eventBus } from '@/renderer/common/event-bus'
import { request, type ApiResponse } from '@/renderer/common/request'
import { isAxiosError } from 'axios'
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
const expiredCodes = [500, 50000, 50001]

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

  /** The caller checks the reply: only `code` 0 means signed in. */
  needCodeLogin(code: string) {
    return request.post(API.loginWithCode, { token: this.needCodeToken, code })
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
    try {
      const reply = await request.get<{ qrImage: string; token: string }>(
        API.login_pre_info,
        {},
        {},
        { signal },
      )
      if (reply?.code === 0) return reply.data
      throw reply
    } catch (failure) {
      if (signal.aborted) return undefined
      this.report('no-code')
      const { code, msg, message } = (failure ?? {}) as { code?: number; msg?: string; message?: string }
      eventBus.emit('LOGIN', { command: 'FetchQRCodeError', val: { code, msg, message } })
      return undefined
    }
  }

  private async waitForConfirmation(token: string, signal: AbortSignal): Promise<void> {
    const reply = await this.longPoll(API.login, token, signal)
    if (!reply) return
    if (reply.code === 0) return this.options.callback({ kind: 'signed-in' })
    if (!expiredCodes.includes(reply.code!)) return this.report('failed')
    if (this.canPrefetchesQR && this.prefetchedQRTimes <= this.maxCountPrefetchesQR) this.replace()
    else this.report('expired')
  }

  private async waitForScan(token: string, signal: AbortSignal): Promise<void> {
    const reply = await this.longPoll<{ token: string }>(API.waitForScan, token, signal)
    if (!reply) return
    window.clearTimeout(this.timer)
    if (expiredCodes.includes(reply.code!)) return this.replace()
    if (reply.code !== 0) return this.report('failed')
    this.needCodeToken = reply.data.token
    this.options.callback({ kind: 'scanned' })
  }

  /** The reply for the current code. Undefined if the request failed (which is reported) or was aborted. */
  private async longPoll<Data>(
    url: string,
    token: string,
    signal: AbortSignal,
  ): Promise<ApiResponse<Data> | undefined> {
    try {
      const reply = await request.post<Data>(url, { token }, {}, { timeout: longPollTimeout, signal })
      if (signal.aborted) return undefined
      if (!reply) this.report('failed')
      return reply
    } catch (error) {
      if (signal.aborted) return undefined
      // A gateway timeout; the code has expired by now too.
      if (isAxiosError(error) && error.response?.status === 504) {
        this.replace()
        return undefined
      }
      this.report('failed')
      if (isAxiosError(error) && error.message === 'Network Error') {
        eventBus.emit('LOGIN', { command: 'NetworkError' })
      }
      return undefined
    }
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
