import type { UploadToken } from '../records/addin'

export interface Endpoints {
  /** `expired_time` is the token's lifetime in seconds. */
  'POST /pc/generate_qiniu_token': {
    request: { bucket_name: string; expired_time: number }
    reply: { token: string }
  }
  'GET /api/v3/user/qiniu-token': { request: { type: string }; reply: UploadToken & { server: string } }
}
