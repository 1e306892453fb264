/*
 * Checks the window's bounds as a button, as a menu and with a tool in use, on an area of 1920 by
 * 1080.
 */
import { expect, it } from 'vitest'
import { laserBounds } from './laser-bounds'

const area = { x: 0, y: 0, width: 1920, height: 1080 }
const buttonAt = (x: number, y: number) => ({ x, y, width: 84, height: 44 })
const menuAt = (x: number, y: number) => ({ x, y, width: 180, height: 264 })
const showMenu = { showMenu: true }

// The menu unfolds up and to the left of a dragged button: 500 - (180 - 84) = 404 and 400 - (264 -
// 44) = 180. From 10, 10 both would be negative, so they stop at 0.
it.for([
  { name: 'button', size: { isSmall: true }, moved: menuAt(5, 5), expected: buttonAt(1806, 1006) },
  { name: 'menu', size: showMenu, expected: menuAt(1710, 786) },
  { name: 'menu of a dragged button', size: showMenu, moved: buttonAt(500, 400), expected: menuAt(404, 180) },
  { name: 'menu that is open already', size: showMenu, moved: menuAt(404, 180), expected: menuAt(404, 180) },
  { name: 'menu in the top left corner', size: showMenu, moved: buttonAt(10, 10), expected: menuAt(0, 0) },
  { name: 'tool in use', size: { isSmall: false }, moved: buttonAt(500, 400), expected: area },
])('places the $name', ({ size, moved, expected }) => {
  expect(laserBounds(size, area, moved)).toEqual(expected)
})
