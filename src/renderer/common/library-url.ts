/**
 * The address of a file or folder that a library loads at run time, such as "pdfjs-dist/cmaps/". The build
 * copies those that scripts/libraries.ts lists.
 */
export const libraryUrl = (path: string): string => new URL(`../libraries/${path}`, location.href).href
