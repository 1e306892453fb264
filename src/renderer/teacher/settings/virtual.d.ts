/** Every package whose code is in the pages; scripts/library-credits.ts lists them. */
declare module 'virtual:library-credits' {
  export const libraryCredits: { name: string; author: string; licence: string; text: string }[]
}
