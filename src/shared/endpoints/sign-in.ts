import type { Id } from '../records/id'
import type { User } from '../records/user'
import type { NoData } from '.'

export interface Endpoints {
  'GET /api/v3/user/login/pre-info': { reply: { token: string; qrImage: string } }
  /** Long poll: answers when the phone confirms the QR code, or the code expires. */
  'POST /api/v3/user/login': { request: { token: string }; reply: SignedIn }
  /** Long poll: answers when the phone scans the code. The new token goes with the phone's four digits. */
  'POST /api/v3/user/login/wait-for-scan': { request: { token: string }; reply: { token: string } }
  'POST /api/v3/user/login/login-with-code': { request: { token: string; code: string }; reply: SignedIn }
  /** `type` 1: phone number and password, 2: e-mail address and password, 3: phone number and SMS code. */
  'POST /api/v3/user/login/app': {
    request: Partial<CaptchaProof> & {
      type: number
      phoneNumber: string
      email: string
      password: string
      code: string
    }
    reply: SignedIn
  }
  'POST /api/v3/user/code/send': {
    request: CaptchaProof & { phoneNumber: string; email: string }
    /** Set when codes were requested too often. */
    refusal: { resultCode?: unknown }
  }
  'POST /api/v3/user/logout': NoData
  'GET /api/v3/user/basic-info': { reply: User }
}

interface SignedIn {
  userId: Id
}

/** Sent with the request that the CAPTCHA guards. */
export interface CaptchaProof {
  ticket: string
  rand: string
  /** From the fallback page. */
  hcaptchaToken: string
}
