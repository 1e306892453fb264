/** Every package that is bundled into the pages or shipped beside them; scripts/library-credits.ts lists them. */
declare module 'virtual:library-credits' {
  export const libraryCredits: { name: string; author: string; licence: string; text: string }[]
}
