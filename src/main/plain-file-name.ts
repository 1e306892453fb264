const reserved = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i

/** A text as a file name that every system accepts and that leads to no other folder. */
export function plainFileName(text: string): string {
  // eslint-disable-next-line no-control-regex
  const plain = text.replace(/[<>:"/\\|?*\0-\x1f]/g, '_').replace(reserved, '_$1')
  // Chinese characters take three bytes of the 255 that a name may have.
  return plain.slice(0, 80).replace(/[. ]+$/, '') || '_'
}
