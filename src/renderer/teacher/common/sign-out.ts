import { API } from '@/renderer/common/api'
import { request } from '@/renderer/common/request'
import { session } from '@/renderer/common/session'
import type { Router } from 'vue-router'

/**
 * Signs out of the current server. Call it before switching servers: the request is sent synchronously, so it
 * reaches the old one.
 */
export const requestLogout = () => request.post(API.logout)

export function goLoginPage(router: Router): void {
  if (router.currentRoute.value.name !== 'login') void router.replace('/login')
}

/** A deliberate sign-out must not trigger the "sign in again" prompt. */
export function resetLogoutState(): void {
  session.goLogoutCallback = undefined
  session.__APP_START_TIME__ = Date.now()
  session.logoutConfirmVisible = false
}
