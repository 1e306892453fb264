/*
 * Exercises withLayout by binding the frames of one built-in layout, moving that slide into
 * another layout and reading the new frames back in order. A binding without a matching frame
 * there drops out, such as guest 9 in the second case.
 */
import { expect, it } from 'vitest'
import { builtinSeminarTemplate } from '@/shared/builtin-seminar-template'
import { withLayout } from './with-layout'

/**
 * Each call clones, because the test writes bindings into the shapes and would otherwise change
 * the template that other cases share.
 */
const layout = (id: number) =>
  structuredClone(builtinSeminarTemplate.slides.find(({ slideTemplateId }) => slideTemplateId === id)!)

it.for([
  { from: 1005, bound: [7, 8], to: 1006, expected: [7, 8, undefined] },
  { from: 1006, bound: [undefined, 8, 9], to: 1004, expected: [undefined, 8] },
  { from: 1004, bound: ['share', 7], to: 1002, expected: ['share'] },
])('carries $bound from layout $from into $to', ({ from, bound, to, expected }) => {
  const old = { ...layout(from), id: 5, index: 3 }
  old.shapes
    .filter(({ use }) => use)
    .forEach((frame, at) => {
      const uid = bound[at]
      if (!uid) return
      frame.tags = uid === 'share' ? { type: 'share' } : { type: 'user', uid }
      frame.text!.content = `shows ${uid}`
    })

  const slide = withLayout(old, layout(to))

  expect(slide).toMatchObject({ id: 5, index: 3, slideTemplateId: to })
  const frames = slide.shapes.filter(({ use }) => use)
  expect(frames.map(({ tags }) => tags?.uid ?? tags?.type)).toEqual(expected)
  // The caption must travel with its binding: [7, 8, undefined] becomes [true, true, false], so an
  // unbound frame keeps the text of its new layout.
  expect(frames.map(({ text }) => text!.content.startsWith('shows'))).toEqual(expected.map(Boolean))
})
