/** The pen colours by name, in the order offered. `teacher.<name>` is each one's text. */
export const boardColors = {
  red: '#FF3F00',
  orange: '#F5A623',
  yellow: '#FFEC00',
  green: '#7ED321',
  blue: '#5096F5',
  purple: '#9013FE',
  black: '#000000',
}

export type ColorName = keyof typeof boardColors

export const colorOf = (name: string): string =>
  Object.hasOwn(boardColors, name) ? boardColors[name as ColorName] : 'black'
