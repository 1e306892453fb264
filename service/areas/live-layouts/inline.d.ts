/** A file as a data URL, put there by the bundler. */
declare module '*?inline' {
  const dataUrl: string
  export default dataUrl
}
