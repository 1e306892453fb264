import type { Area } from '../../core/area'
import { goTo, type Router } from '../../core/router'

/** The page with which a teacher opens and shows a cloud presentation. Its documents live in the page. */
function routes(router: Router): void {
  router.signedIn('GET', '/teach/lesson/wps', call =>
    goTo(call, `${call.request.base}/cloud-document/?uid=${call.person.id}`),
  )
}

export const cloudDocuments: Area = { routes }
