import { hosts } from '../core/address'
import { Router } from '../core/router'
import { captchaRoutes, fallbackCaptchaRoutes } from './captcha'
import { classroomRoutes } from './classrooms'
import { controlRoutes } from './control'
import { homeRoutes } from './home'
import { lessonRecordRoutes } from './lesson-records'
import { lessonRoutes } from './lessons'
import { meetingRoutes } from './meeting'
import { phoneRoutes } from './phone'
import { pictureRoutes } from './pictures'
import { reservationRoutes } from './reservations'
import { settingsRoutes } from './settings'
import { signInRoutes } from './sign-in'
import { uploadRoutes } from './uploads'
import { shortLinkRoutes, webSiteRoutes } from './web-site'

/** Adds the paths of one area. */
export type Routes = (router: Router) => void

/** What the editions' web hosts answer. A new area is a file beside this one and a line here. */
const editionRoutes: Routes[] = [
  signInRoutes,
  settingsRoutes,
  homeRoutes,
  reservationRoutes,
  classroomRoutes,
  lessonRoutes,
  lessonRecordRoutes,
  meetingRoutes,
  uploadRoutes,
  pictureRoutes,
  webSiteRoutes,
  fallbackCaptchaRoutes,
  phoneRoutes,
  controlRoutes,
]

function router(areas: Routes[]): Router {
  const made = new Router()
  for (const add of areas) add(made)
  return made
}

/** The router of each host that has one of its own; every other host has the editions'. */
export function allRouters(): { edition: Router; byHost: Map<string, Router> } {
  return {
    edition: router(editionRoutes),
    byHost: new Map([
      [hosts.captcha, router([captchaRoutes])],
      [hosts.shortLinks, router([shortLinkRoutes])],
    ]),
  }
}
