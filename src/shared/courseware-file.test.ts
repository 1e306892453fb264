/*
 * Checks that only the text after the last dot decides a file's kind, whatever its case, and that
 * only this part leaves the title.
 */
import { expect, it } from 'vitest'
import { coursewareKind, coursewareTitle } from './courseware-file'

it.each([
  ['Lecture.PPTX', 'presentation'],
  ['notes.ppt.pdf', 'pdf'],
  ['x.ppt.exe', undefined],
  ['x.pptx.lnk', undefined],
  ['C:\\slides.ppt\\run', undefined],
  ['pdf', undefined],
])('judges %s by its last extension', (name, kind) => expect(coursewareKind(name)).toBe(kind))

it('makes a title of a file name', () => expect(coursewareTitle('Lecture 1.2.PPTX')).toBe('lecture 1.2'))
