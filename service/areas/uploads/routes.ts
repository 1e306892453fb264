/*
 * Issues storage tokens to signed-in callers, in a different reply shape for each route. Two of
 * the routes tie the token to a folder named after the person's id and return that folder with it.
 */
import { deployment } from '@/shared/deployment'
import { ossBucket } from '../../core/address'
import type { Router } from '../../core/router'
import { secret } from '../../core/world'

const bucket = 'cms-attachment'

/** Tokens for the object storage; the files themselves go to its own host. */
export function uploadRoutes(routes: Router): void {
  // An empty bucket name takes the default through ||, but ?? replaces only a missing time, so a 0
  // would be passed on.
  routes.signedIn('POST', '/pc/generate_qiniu_token', ({ service, text, number }) => ({
    token: service.storage.issueToken(text('bucket_name') || bucket, number('expired_time') ?? 3600),
  }))

  routes.signedIn('GET', '/pc/oss_sts_token/ppt/', ({ service, person }) => {
    const UploadDir = `ppt/${person.id}`
    // The slash closes the folder name: ppt/42/ is not also the beginning of ppt/421/.
    const SecurityToken = service.storage.issueToken(ossBucket, 3600, `${UploadDir}/`)
    // Made anew for each request and not kept here; only the token comes from the storage.
    const keys = { AccessKeyId: `STS.${secret()}`, AccessKeySecret: secret() }
    return { credentials: { ...keys, SecurityToken, BucketName: ossBucket, UploadDir } }
  })

  routes.signedIn('GET', '/api/v3/user/qiniu-token', ({ service, person, text }) => {
    // Person 42 gets file/42/ if the request names no type.
    const prefix = `${text('type') || 'file'}/${person.id}/`
    return {
      token: service.storage.issueToken(bucket, 3600, prefix),
      prefix,
      url: deployment.objectStorage.public,
      server: deployment.objectStorage.upload.replace(/\/$/, ''),
    }
  })
}
