/**
 * Gives `wawoff2` a type for `compress`, which resolves to WOFF2 bytes.
 */
declare module 'wawoff2' {
  export function compress(font: Uint8Array): Promise<Uint8Array>
}
