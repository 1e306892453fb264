import type { DeclaredPath, Method, RefusalOf, ReplyOf, RequestOf } from '@/shared/endpoints'
import { isAxiosError, type AxiosRequestConfig, type AxiosResponse } from 'axios'
import type { Address } from './api'
import { isCancelled, request, requestQuietly, type ApiResponse, type Reply } from './request'

export type FailureReason =
  /** The service answered no: see `code` and `msg`. */
  | 'refused'
  /** The sign-in has expired. The user is told elsewhere, so show nothing. */
  | 'signed-out'
  /** An HTTP error (see `status`), or a body that is not the service's. */
  | 'bad-response'
  /** No connection to the service. */
  | 'unreachable'
  | 'timeout'
  | 'cancelled'

/** A failed call. It holds no headers or tokens, so it is safe to log and to throw. */
export class CallFailure<Details = unknown> extends Error {
  readonly ok = false
  readonly data = undefined
  readonly code?: number
  /** The service's own message, for the user. */
  readonly msg?: string
  /** The data that came with a refusal. */
  readonly details?: Details
  readonly status?: number

  constructor(
    readonly reason: FailureReason,
    { code, msg, details, status }: { code?: number; msg?: string; details?: Details; status?: number } = {},
  ) {
    super([reason, code, status, msg].filter(Boolean).join(' '))
    this.code = code
    this.msg = msg
    this.details = details
    this.status = status
  }

  /** The service gave no usable answer, as opposed to a refusal, an expired sign-in or a cancellation. */
  get isNetworkError(): boolean {
    return ['bad-response', 'unreachable', 'timeout'].includes(this.reason)
  }

  /** The service has answered no, and a retry would not change that. */
  get isFinal(): boolean {
    return this.reason === 'refused' || (this.reason === 'bad-response' && !this.isTemporary)
  }

  /** A retry may succeed: the network failed, a gateway answered with a page of its own, or the service is overloaded. */
  get isTemporary(): boolean {
    const { status = 0 } = this
    return this.isNetworkError && (status < 400 || status >= 500 || status === 408 || status === 429)
  }
}

export type CallResult<Data, Details = unknown> = { ok: true; data: Data } | CallFailure<Details>

type ResultOf<M extends Method, P extends string> = CallResult<ReplyOf<M, P>, RefusalOf<M, P>>

type Arguments<Fields> = undefined extends Fields
  ? [fields?: Fields, config?: AxiosRequestConfig]
  : [fields: Fields, config?: AxiosRequestConfig]

/**
 * Calls an endpoint declared in `src/shared/endpoints` and unwraps the reply, whichever envelope it has. `fields`
 * are the query of a GET and otherwise the body. Never rejects: test `ok`, or read `data`, which is undefined
 * after a failure.
 */
export function callService<M extends Method, P extends DeclaredPath<M>>(
  method: M,
  address: Address<P>,
  ...[fields, config]: Arguments<RequestOf<M, NoInfer<P>>>
): Promise<ResultOf<M, P>> {
  const send = { GET: request.get, POST: request.post, DELETE: request.delete }[method]
  return resultOf(send(address, fields as object | undefined, {}, config)) as Promise<ResultOf<M, P>>
}

/**
 * For background calls: an expired sign-in does not prompt the user. `fields` always go into the query.
 */
export function callQuietly<M extends Method, P extends DeclaredPath<M>>(
  method: M,
  address: Address<P>,
  fields: RequestOf<M, NoInfer<P>>,
): Promise<ResultOf<M, P>> {
  return resultOf(requestQuietly(method, address, fields as object | undefined)) as Promise<ResultOf<M, P>>
}

/** The data of a successful call. Throws the `CallFailure` otherwise. */
export function unwrap<Data>(result: CallResult<Data>): Data {
  if (!result.ok) throw result
  return result.data
}

const resultOf = (reply: Reply<unknown>) => reply.then(openEnvelope, failureOf)

/**
 * The envelopes: `{ code, msg, data }`, `{ success, msg, data }`, `{ errcode, errmsg, data }`, and `{ Status, Msg }`
 * with the fields beside it.
 */
function openEnvelope(body: ApiResponse | undefined): CallResult<unknown> {
  if (body === undefined) return new CallFailure('signed-out')
  if (typeof body !== 'object' || body === null) return new CallFailure('bad-response')

  const { Status, Success, Msg, success, errcode, errmsg, code = errcode, msg = errmsg, data } = body
  // A media record may come as its fields alone.
  if (Status !== undefined || Success !== undefined || 'URL' in body) {
    const ok = Success ?? (Status === undefined || Status === 200)
    return ok ? { ok, data: data ?? body } : new CallFailure('refused', { code: Status, msg: Msg })
  }
  // A gateway's own answer.
  if ([success, code, msg, data].every(field => field === undefined)) return new CallFailure('bad-response')
  // Upload tokens may come as bare `{ data }`.
  const ok = success ?? (code === undefined ? Boolean(data) : code === 0)
  return ok ? { ok, data } : new CallFailure('refused', { code, msg, details: data ?? undefined })
}

function failureOf(error: unknown): CallResult<unknown> {
  if (isCancelled(error)) return new CallFailure('cancelled')
  if (isAxiosError(error)) {
    if (error.response) return new CallFailure('bad-response', { status: error.response.status })
    return new CallFailure(error.code === 'ECONNABORTED' ? 'timeout' : 'unreachable')
  }
  if (error instanceof Error) return new CallFailure('unreachable')
  // `request` rejects with the response itself for code 401, and for a 2xx status other than 200.
  const { status, data } = error as AxiosResponse<ApiResponse | undefined>
  // The service has created a record, and may reply with that alone.
  if (status === 201) return { ok: true, data: data?.data ?? data }
  return data?.code === 401 ? new CallFailure('signed-out') : new CallFailure('bad-response', { status })
}
