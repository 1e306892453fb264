/*
 * Checks how the address and the content type together decide a picture's file ending, or that
 * there is none.
 */
import { expect, it, vi } from 'vitest'
import { pictureEnding } from './pictures'

vi.mock('@/shell', () => ({}))

// The address wins if both name a picture format: .jpg stays jpg despite image/png.
it.each([
  ['https://a.example/pic.PNG', '', 'PNG'],
  ['https://a.example/pic.jpg?x=1.gif#y', 'image/png', 'jpg'],
  ['https://a.example/picture', 'image/svg+xml; charset=utf-8', 'svg'],
  ['https://a.example/virus.exe', 'image/webp', 'webp'],
  ['https://a.example/pic.png', 'text/html', undefined],
  ['https://a.example/virus.exe', 'application/octet-stream', undefined],
])('the picture %s of type %s becomes a file ending in .%s', (address, type, ending) => {
  expect(pictureEnding(new URL(address), type)).toBe(ending)
})
