/*
 * Builds small slides by hand, runs them through the parser and compares the whole markdown, down
 * to spaces and line breaks. `shape` and `parse` supply a neutral shape and page, and a case
 * overrides just the fields it is about. The bridge is a mock, which shows what would be saved.
 */
import type { CoursewareShape, CoursewareSlide, TextRun } from '@/shared/records/questions'
import { beforeEach, expect, it, vi } from 'vitest'
import { SlideMarkdownParser } from './slide-markdown-parser'

const saved = vi.hoisted(() => vi.fn())
vi.mock('@/renderer/common/bridge', () => ({ bridge: { send: saved } }))
beforeEach(() => saved.mockClear())

let lastId = 0
type Text = string | (TextRun['Font'] & { text: string })

/**
 * On the page of 540 that `parse` sets up, a top of 200 is below the title strip, which ends at
 * 81, and font size 16 is too small for the fallback. A default shape therefore doesn't become the
 * title by itself.
 */
const shape = (
  texts: Text | Text[],
  rest: Partial<CoursewareShape> & { level?: number } = {},
): CoursewareShape => {
  const { level, ...fields } = rest
  const Texts = [texts].flat().map(one => {
    const { text, ...Font } = typeof one === 'string' ? { text: one } : one
    return { Text: text, Font }
  })
  return {
    ...{ ID: ++lastId, Top: 200, Left: 50, Width: 300, Height: 40, FontSize: 16 },
    Paragraphs: [{ IndentLevel: level, Lines: [{ Texts }] }],
    ...fields,
  }
}

const parse = (...slides: (CoursewareSlide | CoursewareShape[])[]) =>
  new SlideMarkdownParser({
    ...{ width: 960, height: 540, title: '课件' },
    slides: slides.map(slide => (Array.isArray(slide) ? { Shapes: slide } : slide)),
  })

const placeholder = { Type: 'ppPlaceholderTitle' }

// In the third case the banner scores 5 + 1 + 1 = 7 and beats the placeholder's 6. In the last,
// the column starts right of 480, is wider than 240 and taller than 270, so it comes after the
// text although it is higher up.
it.each<[name: string, shapes: CoursewareShape[], expected: string]>([
  [
    'keeps formatting and indents by level',
    [
      shape(['H', { text: '2', Subscript: true }, 'O']),
      shape(['x', { text: '2', Superscript: true }, { text: ' Newton', Bold: true }], { level: 3, Top: 210 }),
      shape([{ text: 'v', Bold: true }, ' t'], { level: 2, Top: 220 }),
    ],
    ' ## P1\n- H<sub>2</sub>O\n  \t- x<sup>2</sup> **Newton** \n  - vt',
  ],
  ['drops shapes with a single character', [shape('7'), shape('ab')], ' ## P1\n- ab'],
  [
    'prefers a large bold text at the top to a title placeholder',
    [
      shape('placeholder', { PlaceholderFormat: placeholder, FontSize: 20, Top: 30 }),
      shape({ text: 'banner', Bold: true }, { FontSize: 30, Top: 10 }),
    ],
    ' ## P1 banner\n- placeholder',
  ],
  [
    'otherwise takes the first of the largest font',
    [shape('small'), shape('second', { FontSize: 18, Top: 300 }), shape('first', { FontSize: 18, Top: 250 })],
    ' ## P1 first\n- small\n- second',
  ],
  [
    'reads from top to bottom and left to right',
    [shape('right', { Left: 400 }), shape('below', { Top: 200.1, Left: 0 }), shape('left')],
    ' ## P1\n- left\n- right\n- below',
  ],
  [
    'reads a tall right column last',
    [shape('column', { Left: 500, Height: 300, Top: 100 }), shape('text', { Top: 400 })],
    ' ## P1\n- text\n- column',
  ],
])('%s', (_name, shapes, expected) => {
  expect(parse(shapes).generateMarkdown()).toBe(`# 课件\n\n${expected}`)
})

it('adds questions with their options, and notes while the document is short', () => {
  // These 200 characters alone reach the limit for notes, so the second note is left out.
  const long = shape('长'.repeat(200))
  // A single character is enough for an option, unlike for an ordinary shape.
  const Problem = { Bullets: [{ Contents: [shape('5', { Top: 310 })] }] }
  const parser = parse(
    { Shapes: [], Problem, ProblemBodys: [shape(['2 ', { text: '+3?', Bold: true }])], note: 'first' },
    { Shapes: [long], note: 'second' },
  )
  const markdown = parser.generateMarkdown()
  expect(markdown).toBe(`# 课件\n\n ## P1\n- 2 +3?\n- 5\n ^first\n\n ## P2\n- ${'长'.repeat(200)}`)
  expect(saved).toHaveBeenCalledExactlyOnceWith('save-slides-markdown', { name: '课件', markdown })
})

it('groups neighbours with the same title', () => {
  // The title lies just below the top strip, so it is the flag that makes it the title.
  const titled = (title: string, text: string) => [shape(title, { title: true, Top: 90 }), shape(text)]
  const parser = parse([shape('aa')], [shape('bb')], titled('波动', 'cc'), titled('波动', 'dd'))
  parser.groupSlides()
  // Untitled neighbours have the same empty title, so they form a group too, named by its pages.
  expect(parser.getGroupsMarkdown()).toBe(
    '# 课件\n\n ## P1,2\n- aa\n- bb\n\n ## 波动\n ### P3\n- cc\n ### P4\n- dd',
  )
})

it('gives an empty document for no slides, and what it has read before a broken one', () => {
  expect(new SlideMarkdownParser({ title: 'a' }).generateMarkdown()).toBe('')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The null leaves a gap in the copied list, which `forEach` passes over.
  expect(parse([shape('good')], null as never).generateMarkdown()).toBe('# 课件\n\n ## P1\n- good')
})

it('recognises red and yellow', () => {
  const parser = parse()
  // 0xff0a05 counts as both: its red stands out, and its blue of 5 is below the green of 10. 252
  // is read as a shade of red, whereas 255 is already pure blue.
  const colors = [0xff0000, 0xffff00, 0xff0a05, 252, 255]
  expect(colors.map(color => [parser.isRed(color), parser.isYellow(color)])).toEqual([
    [true, false],
    [false, true],
    [true, true],
    [true, false],
    [false, false],
  ])
})
