/** The sprite's markup; scripts/icons.ts makes it. */
declare module 'virtual:icon-sprite' {
  const sprite: string
  export default sprite
}
