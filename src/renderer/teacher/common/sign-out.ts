import { API } from '@/renderer/common/api'
import { request } from '@/renderer/common/request'
import { session } from '@/renderer/common/session'
import type { Router } from 'vue-router'

/**
 * Ends the sign-in on the chosen server. When another server is to be chosen, call this first: the request
 * is on its way to the old one as soon as this returns.
 */
export const requestLogout = () => request.post(API.logout)

export function goLoginPage(router: Router): void {
  if (router.currentRoute.value.name !== 'login') void router.replace('/login')
}

/** Whoever signs out on purpose is not asked to sign in again. */
export function resetLogoutState(): void {
  session.goLogoutCallback = undefined
  session.__APP_START_TIME__ = Date.now()
  session.logoutConfirmVisible = false
}
