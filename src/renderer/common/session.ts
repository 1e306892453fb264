/** What all code of one window shares about its sign-in. Nothing here leaves the window by itself. */
export const session = {
  /** The bearer token, without "Bearer ". Replies renew it; the store's `auth` brings it to other windows. */
  Authorization: '',
  /** Called when the service has ended the sign-in. The page that shows the sign-in sets and clears it. */
  goLogoutCallback: undefined as (() => void) | undefined,
  /** The page's note that its question about signing in again is open. */
  logoutConfirmVisible: false,
  /** Set right before a call that `cancelRequests()` shall be able to end. The call takes the mark away. */
  isCancel: false,
  /** The signed-in user's id, for usage reports. */
  userId: undefined as string | number | undefined,
  /** When the page started, in milliseconds since 1970. */
  __APP_START_TIME__: Date.now(),
}
