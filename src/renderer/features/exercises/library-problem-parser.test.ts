// @vitest-environment jsdom
import { bridge } from '@/renderer/common/bridge'
import { ExerciseType, type LibraryProblem } from '@/shared/records/exercise'
import { beforeEach, expect, it, vi } from 'vitest'
import { LibraryProblemParser } from './library-problem-parser'

// Replaces the bridge, so saving a file only returns what the mock below decides.
vi.mock('@/renderer/common/bridge', () => ({ bridge: { invoke: vi.fn() } }))

const drawing = { src: 'data:image/png;base64,AA', width: 400, height: 200 }
const table = { src: 'data:image/png;base64,BB', width: 300, height: 120 }
/**
 * Each call makes a new parser, so the numbering starts at 0 in every test.
 */
const parse = (fields: Partial<LibraryProblem>, tables = [table]) =>
  new LibraryProblemParser(93, { drawings: new Map([['https://x/a.svg', drawing]]), tables }).getParseResult({
    ProblemType: ExerciseType.SingleChoice,
    ...fields,
  })

beforeEach(() => {
  // Null stands for a file that could not be saved; otherwise the path ends in the entry's number.
  vi.mocked(bridge.invoke).mockImplementation((async (
    _channel: string,
    file: { entry: number; address: string },
  ) => (file.address.includes('gone') ? null : `/tmp93-${file.entry}`)) as never)
})

// Only text directly inside the underlined element gets underscores: the space before `c` is in a
// nested `b` and stays, as does the no-break space. What audio and tables contain is dropped, and
// pictures and media are counted separately.
it.each([
  ['<p>Which is larger?</p><p>A or B</p>', 'Which is larger?A or B'],
  ['<p>x <u style="text-decoration: underline">a b\u3000&nbsp;<b> c</b></u></p>', 'x a_b_\u00a0 c'],
  ['a<!-- b -->&lt;c&gt;&#8203;<br>d', 'a<c>d'],
  [
    '1<img src="https://x/b.png">2<audio src="https://x/c.mp3">3</audio><table><tr><td>4</td></tr></table>',
    '1#Img:0#2#Media:0##Img:1#',
  ],
])('reduces %s', async (Body, expected) => {
  expect((await parse({ Body })).Body).toBe(expected)
})

it('numbers the pictures through all fields, and names those that were saved', async () => {
  const img = (address: string, size = '') => `<img src="https://x/${address}" ${size}>`
  const result = await parse({
    Body: img('a.svg'),
    Options: [{ key: 'A', value: img('gone.png', 'width="30" height="x"') }],
    Remark: `${img('b.png')}&#8203;`,
    Blanks: [{ Answers: [`<table></table>`, 'y'], Score: 1 }],
  })
  // The remark keeps its zero-width space, because that field alone is parsed without removing it.
  expect(result).toMatchObject({
    Body: '#Img:0#',
    Options: [{ key: 'A', value: '#Img:1#' }],
    Remark: '#Img:2#\u200b',
    Blanks: [{ Answers: ['#Img:3#', 'y'], Score: 1 }],
    from: 3,
  })
  // A known drawing brings its own size, 400 by 200. The others use their attributes, where a
  // missing or non-numeric one such as `x` gives 0.
  expect(result.ImagePath).toEqual({
    0: { src: '/tmp93-0', width: 400, height: 200 },
    1: { width: 30, height: 0 },
    2: { src: '/tmp93-2', width: 0, height: 0 },
    3: { src: '/tmp93-3', width: 300, height: 120 },
  })
})

it('fails as a whole when a table has no picture, or a picture no address', async () => {
  await expect(parse({ Body: '<table></table>' }, [])).rejects.toThrow('table')
  await expect(parse({ Remark: '<img>' })).rejects.toThrow('address')
})
