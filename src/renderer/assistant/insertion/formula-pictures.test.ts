import { expect, it, vi } from 'vitest'
import { replaceFormulas } from './formula-pictures'

vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
vi.mock('@/renderer/features/math/formula-image', async original => {
  const { formulaImage } = await original<typeof import('@/renderer/features/math/formula-image')>()
  const render = async (tex: string) => (tex === 'bad' ? { error: 'no' } : { filePath: `/${tex}.png` })
  return { formulaImage: { ...formulaImage, render } }
})

it.each([
  ['$$x^2$$ and \\(y\\), \\[z\\]', '![](formula-0) and ![](formula-1), ![](formula-2)', ['x^2', 'y', 'z']],
  ['twice $a$ $a$', 'twice ![](formula-0) ![](formula-1)', ['a', 'a']],
  ['\\begin{cases}a\nb\\end{cases}', '![](formula-0)', ['\\begin{cases}a\nb\\end{cases}']],
  ['from $5 to $6', 'from ![](formula-0)6', ['5 to ']],
  ['`$a$` ```\n$b$\n``` ![$](https://a.example/?$c$)', undefined, []],
  ['$a$, $bad$, $c$', '![](formula-0), $bad$, $c$', ['a']],
])('the formulas of %j', async (text, expected, formulas) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const replaced = await replaceFormulas(text)
  expect(replaced.text).toBe(expected ?? text)
  expect([...replaced.pictures.values()].map(({ tex }) => tex)).toEqual(formulas)
})
