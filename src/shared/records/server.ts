/** The chosen edition of the service. */
export interface ServerInfo {
  name: string
  enName?: string
  /** Host name without scheme or path. */
  domain: string
  /** Class name of the edition's glyph in the icon font. */
  logo: string
  /** The edition's number; -1 while none is chosen. */
  index: number
  title?: string
  wechat?: string
}
