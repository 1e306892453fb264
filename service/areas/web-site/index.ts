/*
 * Puts the web site's pages on the editions' hosts and invitation links on the short host.
 */
import type { Area } from '../../core/area'
import { hosts } from '../../core/address'
import { shortLinkRoutes, webSiteRoutes } from './routes'

export const webSite: Area = { routes: webSiteRoutes, hostRoutes: { [hosts.shortLinks]: shortLinkRoutes } }
