/** Every package that is part of the installed client; scripts/library-credits.ts lists them. */
declare module 'virtual:library-credits' {
  export const libraryCredits: { name: string; author: string; licence: string; text: string }[]
}
