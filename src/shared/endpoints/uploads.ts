import type { UploadToken } from '../records/addin'

/** Temporary credentials for the objects under `UploadDir`. */
export interface OssCredentials {
  AccessKeyId: string
  AccessKeySecret: string
  SecurityToken: string
  BucketName: string
  UploadDir: string
}

export interface Endpoints {
  'GET /pc/oss_sts_token/ppt/': { reply: { credentials: OssCredentials } }
  /** `expired_time` is the token's lifetime in seconds. */
  'POST /pc/generate_qiniu_token': {
    request: { bucket_name: string; expired_time: number }
    reply: { token: string }
  }
  'GET /api/v3/user/qiniu-token': { request: { type: string }; reply: UploadToken & { server: string } }
}
