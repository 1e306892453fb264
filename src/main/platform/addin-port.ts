/** The add-in on macOS knows this port. Elsewhere, several clients can have stand-ins for it at the same time. */
export const addinPort = (): number =>
  (process.platform !== 'darwin' && Number(process.env['LUMORA_ADDIN_PORT'])) || 9008
