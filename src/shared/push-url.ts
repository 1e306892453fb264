/** ffmpeg would also write to a file or any other protocol, and take a leading "-" as an option. */
export const isPushUrl = (address: unknown): address is string =>
  typeof address === 'string' && /^rtmps?:\/\/\S+$/.test(address)
