/** What `EmbeddedPage` and the bridge script in its frame agree on. */

/** The bridge script runs only in frames of this name. */
export const bridgedFrameName = 'lumora-bridged'

/** The channel on which the bridge script reports the page's new address, when no new document was loaded. */
export const navigationChannel = 'did-navigate-in-page'

/** The channel on which it reports a link of our own schemes, which it does not follow. */
export const linkChannel = 'will-navigate'

export const isOwnLink = (address: string): boolean => /^lumo(url)?:/.test(address)

/** The window message that carries a channel's message, in either direction. */
export interface ChannelMessage {
  $brige: string
  message: unknown
}

export const isChannelMessage = (data: unknown): data is ChannelMessage =>
  typeof (data as Partial<ChannelMessage> | null | undefined)?.$brige === 'string'
