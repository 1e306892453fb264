// @vitest-environment jsdom
import { builtinSeminarTemplate } from '@/shared/builtin-seminar-template'
import { DragTips } from '@/shared/director-constants'
import type { DirectorSlide } from '@/shared/records/director'
import { expect, it } from 'vitest'
import {
  applyCard,
  bindMember,
  bindShare,
  cloneSlide,
  copySlide,
  findShape,
  replaceCaptionText,
  unbindFrame,
} from './scheme'

/**
 * Gives a test its own deep copy of a built-in layout, since the functions under test change
 * slides in place and the template is shared by all tests here.
 */
const layout = (id: number) =>
  cloneSlide(builtinSeminarTemplate.slides.find(({ slideTemplateId }) => slideTemplateId === id)!)

/** Each shape's links, as positions in the slide. */
function links({ shapes }: DirectorSlide): number[][] {
  // Positions can be compared between a slide and its copy, whose ids differ. A link to a shape
  // that is not in the slide gives -1.
  const position = (id: string) => shapes.findIndex(shape => shape.id === id)
  return shapes.map(({ association, fields = [] }) =>
    [...(association ? [association] : []), ...fields.map(({ shapeId }) => shapeId)].map(position),
  )
}

/**
 * Reads a panel's captions in the order of its `fields`, without markup. Brackets mark an entry
 * that is not `done`, so "(学校)" is a label still waiting for a value.
 */
const captions = (slide: DirectorSlide, panelId: string) =>
  findShape(slide, panelId)!.fields!.map(({ shapeId, done }) => {
    const text = findShape(slide, shapeId)!.content!.replace(/<[^>]*>/g, '')
    return done ? text : `(${text})`
  })

it.each(builtinSeminarTemplate.slides)(
  'copies $title with new ids and the same links, in any order',
  source => {
    // The reversed order turns links to later shapes into links to earlier ones. Both work only if
    // all new ids are known before the first link is rewritten.
    for (const slide of [source, { ...source, shapes: source.shapes.toReversed() }]) {
      const before = cloneSlide(slide)
      const copies = [copySlide(slide), copySlide(slide)]
      const ids = copies.flatMap(({ shapes }) => shapes.map(({ id }) => id))
      // Two copies of a slide with 10 shapes must give 20 different ids, so no id may be shared
      // within a copy or between the copies.
      expect(new Set(ids).size).toBe(2 * slide.shapes.length)
      // The form of a ULID: 26 characters of Crockford's base 32, which leaves out I, L, O and U.
      for (const id of ids) expect(id).toMatch(/^[0-9A-HJKMNP-TV-Z]{26}$/)
      expect(links(copies[0]!)).toEqual(links(slide))
      // Without this, links that lead nowhere would be -1 on both sides and pass the comparison
      // above.
      expect(links(slide).flat()).not.toContain(-1)
      expect(slide).toEqual(before)
    }
  },
)

// In a plain replacement string "$&" would insert the matched text, so the second row also checks
// that the value is taken literally. In the split row no single piece between tags holds the whole
// text, and the content comes back unchanged.
it.each([
  [
    'keeps the markup',
    '<p style="font-size: 36px"><span>姓名</span></p>',
    '林',
    '<p style="font-size: 36px"><span>林</span></p>',
  ],
  ['escapes the value', '<p>姓名</p>', '<b>x</b> $&', '<p>&lt;b&gt;x&lt;/b&gt; $&amp;</p>'],
  ['finds an escaped text', '<p>R&amp;D&nbsp;1</p>', '林', '<p>林</p>'],
  ['leaves the tags alone', '<p title="name">name</p>', 'Lin', '<p title="name">Lin</p>'],
  ['leaves a split text', '<p>姓<em>名</em></p>', '林', '<p>姓<em>名</em></p>'],
  ['leaves an empty text', '<p></p>', '林', '<p></p>'],
])('replacing a caption %s', (_name, content, value, expected) => {
  expect(replaceCaptionText(content, value)).toBe(expected)
})

it('fills only the bound frame’s panel, and keeps nothing of a guest who was replaced or removed', () => {
  const slide = layout(1005)
  const frame = findShape(slide, 'frame01')!
  bindMember(slide, frame.id, { identityId: 7, name: '<b>x</b>' })
  // The name is written as HTML, so its angle brackets must arrive as entities.
  expect(frame.text?.content).toBe('&lt;b&gt;x&lt;/b&gt;的视频画面')

  // The id is a string here but was bound as a number, and the frame must still be found. Its text
  // uses the Chinese name, not "Lin".
  applyCard(slide, '7', { zh: { name: '林晓燕', professional: '教授' }, en: { name: 'Lin' } })
  expect(frame.text?.content).toBe('林晓燕的视频画面')
  expect(captions(slide, 'panel01')).toEqual(['林晓燕', '(学校)', '教授', '(介绍)'])
  expect(captions(slide, 'panel02')).toEqual(['(姓名)', '(学校)', '(职位)', '(介绍)'])

  // The second guest takes the frame without an unbinding in between. This card has no title, so
  // "教授" would remain if binding did not reset the panel first.
  bindMember(slide, frame.id, { identityId: 8, name: '赵敏' })
  applyCard(slide, 8, { zh: { name: '赵敏' }, en: {} })
  expect(captions(slide, 'panel01')).toEqual(['赵敏', '(学校)', '(职称)', '(介绍)'])

  unbindFrame(slide, frame.id)
  // The colour is checked too, because a new text must replace only the `content` of the frame's
  // text.
  expect(frame).toMatchObject({ tags: null, text: { content: DragTips.USERDRAGTIPS, defaultColor: '#fff' } })
  expect(captions(slide, 'panel01')).toEqual(['(姓名)', '(学校)', '(职称)', '(介绍)'])
})

it('shows a member or the share once per slide, and the share only in a share frame', () => {
  const slide = layout(1004)
  expect(bindShare(slide, 'frame01')).toBe(false)
  expect(bindShare(slide, 'share01')).toBe(true)
  expect(bindShare(slide, 'share01')).toBe(false)
  expect(bindMember(slide, 'frame01', { identityId: 7, name: '林' })).toBe(true)
  // A share frame does not refuse members as such. This one is refused because "7" is already
  // shown in frame01, and the share's tags and text must survive the attempt.
  expect(bindMember(slide, 'share01', { identityId: '7', name: '林' })).toBe(false)
  expect(findShape(slide, 'share01')).toMatchObject({
    tags: { type: 'share' },
    text: { content: '共享窗口画面' },
  })
})
