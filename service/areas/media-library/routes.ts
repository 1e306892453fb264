import { FileType } from '@/shared/constants'
import { deployment } from '@/shared/deployment'
import { ServiceError } from '../../core/errors'
import { goTo, type Router } from '../../core/router'
import { courseMedia, ensureMedia } from './library'

/** The videos and audios of online courses, which slides refer to by id. */
export function mediaRoutes(routes: Router): void {
  routes.signedIn('GET', '/api/OVVideoInfo', async ({ service, text }) => {
    const media = await ensureMedia(service.storage, text('id'))
    if (!media) throw new ServiceError(404, '视频不存在')
    const { title, course, chapter, lecturer, college, isVideo, key } = media
    const URL = deployment.objectStorage.public + key
    return {
      ...{ URL, Title: title, Course: course, Chapter: chapter, Lecturer: lecturer, College: college },
      file_type: isVideo ? FileType.VIDEO : FileType.AUDIO,
      ...(isVideo && { URLS: { quality10: [URL], quality20: [URL] } }),
    }
  })

  // The catalogue on the web site, with the calls of its page.
  routes.open('GET', '/ovcourse/course_list', call => goTo(call, `${call.request.base}/course-list/`))
  routes.signedIn('GET', '/course-list/calls/media', courseMedia)
}
