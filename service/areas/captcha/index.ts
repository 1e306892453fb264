/*
 * Serves the fallback page among the ordinary routes and the hosted CAPTCHA's call on its own
 * host.
 */
import type { Area } from '../../core/area'
import { hosts } from '../../core/address'
import { captchaRoutes, fallbackCaptchaRoutes } from './routes'

export const captcha: Area = { routes: fallbackCaptchaRoutes, hostRoutes: { [hosts.captcha]: captchaRoutes } }
