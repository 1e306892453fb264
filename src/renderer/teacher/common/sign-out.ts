import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { session } from '@/renderer/common/session'
import { useStore } from '@/store'
import type { Router } from 'vue-router'

/**
 * Saves what is open in the director, while the service still takes it. False if the user stays signed in: the director
 * asks whether to end the lesson on air, or tells what it could not save.
 */
export const saveDirector = (): Promise<boolean> => bridge.invoke('save-director')

/** Closes the director once its user has signed out. */
export const leaveDirector = (): void => bridge.send('leave-director')

/**
 * Signs out of the current server. Call it before switching servers: the request is sent synchronously, so it
 * reaches the old one. Rejects if the service could not be told.
 */
export async function requestLogout(): Promise<void> {
  const reply = await callService('POST', API.logout)
  if (!reply.ok && reply.isNetworkError) throw reply
}

/** Forgets the sign-in on this computer, so that it is over even if the service could not be reached. */
export function forgetSignIn(): void {
  const { dispatch } = useStore()
  bridge.send('user-logout')
  session.Authorization = ''
  dispatch('setAuth', '')
  dispatch('setSid', '')
  // A language that could not be saved is not for the next user's account.
  dispatch('setNormalSet', { langHasChange: 0 })
}

export function goLoginPage(router: Router): void {
  if (router.currentRoute.value.name !== 'login') void router.replace('/login')
}

/** A deliberate sign-out must not trigger the "sign in again" prompt. */
export function resetLogoutState(): void {
  session.goLogoutCallback = undefined
  session.__APP_START_TIME__ = Date.now()
  session.logoutConfirmVisible = false
}
