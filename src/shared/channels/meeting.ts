/** The interactive meeting. */
export interface Channels {
  calls: {
    /**
     * A token for the signed-in user and the current lesson's room. Null if the deployment has no key. `now` is the
     * service's time.
     */
    'sign-meeting-token': (wanted: { roomId: string; peerId: string; now: number }) => string | null
  }
}
