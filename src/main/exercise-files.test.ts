/*
 * Checks how an exercise's problem, entry and address become one local file name, with slashes and
 * other special characters turned into underscores, so that it stays in its folder.
 */
import { expect, it, vi } from 'vitest'
import { fileName } from './exercise-files'

vi.mock('@/shell', () => ({}))

it.each([
  [93, 'data:image/svg+xml;base64,AA', 'tmp93-0.png'],
  [93, 'https://x.example/clips/a.mp3', 'tmp93-0.mp3'],
  [93, 'https://x.example/download', 'tmp93-0.download'],
  [93, 'https://x.example/a.png?v=2', 'tmp93-0.png_v_2'],
  ['../../9', 'https://x.example/a.b/..\\evil', 'tmp.._.._9-0._evil'],
])('names the file of problem %s at %s', (problemId, address, expected) => {
  expect(fileName({ problemId, entry: 0, address })).toBe(expected)
})
