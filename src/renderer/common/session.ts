/** The sign-in state of this window. It is not shared with other windows. */
export const session = {
  /** The bearer token, without "Bearer ". Replies renew it; the store's `auth` shares it with other windows. */
  Authorization: '',
  /** Called when the sign-in has expired. The current page sets and clears it. */
  goLogoutCallback: undefined as (() => void) | undefined,
  /** True while the "sign in again" dialog is open. */
  logoutConfirmVisible: false,
  /** Set right before a call to let `cancelRequests()` abort it. The call resets the flag. */
  isCancel: false,
  /** The signed-in user's id, for usage reports. */
  userId: undefined as string | number | undefined,
  /** When the page started, in milliseconds since 1970. */
  __APP_START_TIME__: Date.now(),
}
