/** What `EmbeddedPage` and the bridge script in its frame agree on. */

/** The bridge script runs only in frames of this name. */
export const bridgedFrameName = 'lumora-bridged'

/** The window message that carries a channel's message, in either direction. */
export interface ChannelMessage {
  $brige: string
  message: unknown
}

export const isChannelMessage = (data: unknown): data is ChannelMessage =>
  typeof (data as Partial<ChannelMessage> | null | undefined)?.$brige === 'string'
