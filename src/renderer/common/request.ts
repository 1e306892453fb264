import { maskSecrets } from '@/shared/mask-secrets'
import axios, {
  isAxiosError,
  type AxiosProgressEvent,
  type AxiosRequestConfig,
  type AxiosResponse,
} from 'axios'
import { getApiHost } from './api'
import { bridge } from './bridge'
import { noteServiceTime } from './service-time'
import { session } from './session'

/** A reply's body. Which fields tell success depends on the path; most have `code`, 0 for success. */
export interface ApiResponse<Data = unknown> {
  code?: number
  data: Data
  msg?: string
  op?: string
  /** Success on the paths under /c27/ and a few others. */
  success?: boolean
  /** 0 for success on the paths of question generation, with an English text beside `msg`. */
  errcode?: number
  errmsg?: string
  msg_en?: string
  /** 200 for success on the oldest paths. */
  Status?: number
  Success?: boolean
  Msg?: string
  ID?: number | string
}

declare module 'axios' {
  interface AxiosRequestConfig {
    /** Gets the reply's token in place of the window's session. */
    takeToken?: (token: string) => void
    sentAt?: number
  }
}

/** Resolves with undefined when the sign-in has expired. */
export type Reply<Data> = Promise<ApiResponse<Data> | undefined>

type Headers = Record<string, string>

const client = axios.create({
  timeout: 70_000,
  headers: { ovbz: 'lmr', 'desktop-v': 'v2', 'X-Client': 'desktop' },
})

/** The HTTP layer. Pages use `callService`, which adds the endpoint's types and unwraps the reply. */
export const request = {
  /** `params` are escaped here, so pass them raw. Undefined ones are left out. */
  get: <Data>(url: string, params?: object, headers?: Headers, config?: AxiosRequestConfig): Reply<Data> =>
    send({ headers, ...config, method: 'GET', url: withQuery(url, params) }),

  post: <Data>(
    url: string,
    data: unknown = {},
    headers?: Headers,
    config?: AxiosRequestConfig,
  ): Reply<Data> => send({ headers, ...config, method: 'POST', url, data }),

  delete: <Data>(
    url: string,
    data: unknown = {},
    headers?: Headers,
    config?: AxiosRequestConfig,
  ): Reply<Data> => send({ headers, ...config, method: 'DELETE', url, data }),

  /** A POST with a streamed reply; `onText` gets all the text received so far, and the whole before this resolves. */
  stream: async <Data>(
    url: string,
    data: unknown = {},
    config?: AxiosRequestConfig,
    onText?: (text: string) => void,
  ): Reply<Data> => {
    let received: { responseText: string } | undefined
    function onDownloadProgress({ event }: AxiosProgressEvent): void {
      received = event.target
      onText?.(event.target.responseText)
    }
    const options = { ...config, method: 'POST', url, data, timeout: 300_000, onDownloadProgress }
    // The library reports progress a few times a second, and the last piece only after it has resolved.
    return send<Data>(options).finally(() => received && onText?.(received.responseText))
  },
}

/** Does not act on an expired sign-in: that is left to the next call that the user is waiting for. */
export async function requestQuietly(method: string, url: string, params?: object): Reply<unknown> {
  // The service compares it with the cookie that comes with the call.
  const headers = method === 'POST' ? { 'X-CSRFToken': await bridge.invoke('csrf-token') } : undefined
  const config = { method, url: withQuery(url, params), headers, withCredentials: true }
  applyToken()
  return (await client.request<ApiResponse>(config)).data
}

/** It stays in use when the window's own is cleared. */
function applyToken(): void {
  if (session.Authorization) client.defaults.headers.common.Authorization = `Bearer ${session.Authorization}`
}

async function send<Data>(config: AxiosRequestConfig): Reply<Data> {
  applyToken()
  const settled = session.isCancel ? makeCancellable(config) : undefined
  // The session cookie is only for the service; storage hosts reject requests with credentials.
  const withCredentials = config.url?.startsWith(getApiHost())
  return client
    .request({ withCredentials, sentAt: Date.now(), ...config })
    .finally(settled)
    .then(handleResponse<Data>)
    .catch(handleResponse<Data>)
}

/**
 * Takes over a new token and detects an expired sign-in. Each call passes here with its response and, if that
 * throws, once more with the error.
 */
export async function handleResponse<Data>(reply: AxiosResponse | Error): Reply<Data> {
  if (!('headers' in reply)) {
    if (isAxiosError(reply) && reply.response) {
      const url = maskSecrets(reply.config?.url ?? '')
      console.error(reply.message, url, 'http status:', reply.response.status)
    }
    throw reply
  }
  if (reply.config.withCredentials) noteServiceTime(reply.headers['date'], reply.config.sentAt)
  const token = reply.headers['set-auth']
  if (token && reply.config.takeToken) reply.config.takeToken(token)
  else if (token) session.Authorization = token
  if (reply.status !== 200) throw reply

  const { code, op } = reply.data ?? {}
  if (code === 50000 || op === 'redirect' || op === 'web_redirect') {
    session.goLogoutCallback?.()
    return undefined
  }
  if (code === 401) {
    session.goLogoutCallback?.()
    throw reply
  }
  return reply.data
}

function withQuery(url: string, params: object = {}): string {
  const pairs = Object.entries(params)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => `${key}=${encodeURIComponent(String(value))}`)
  if (pairs.length === 0) return url
  return url + (url.includes('?') ? '&' : '?') + pairs.join('&')
}

/** Pending calls marked by `session.isCancel`, each with the function that aborts it. */
export const cancelTokenRegistry = new Map<AbortSignal, (reason?: unknown) => void>()

function makeCancellable(config: AxiosRequestConfig): () => void {
  session.isCancel = false
  const controller = new AbortController()
  const token = controller.signal
  config.signal = token
  cancelTokenRegistry.set(token, reason => controller.abort(reason))
  return () => void cancelTokenRegistry.delete(token)
}

/** Aborts all of them. They reject with an error that `isCancelled` recognises. */
export function cancelRequests(): void {
  for (const [token, cancel] of cancelTokenRegistry) cancel(token)
}

export const isCancelled = axios.isCancel
