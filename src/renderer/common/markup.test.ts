/*
 * Checks that `isHtml` needs a doctype, an "x-" element or a known opening tag, not just angle
 * brackets or a name that begins like a tag.
 */
import { expect, it } from 'vitest'
import { isHtml } from './markup'

it.each([
  ['a < b and c > d', false],
  ['<!DOCTYPE html>', true],
  ['<P CLASS="x">hello</P>', true],
  ['line<br/>', true],
  ['<x-card>', true],
  ['</p>', false],
  ['<planet>', false],
])('isHtml(%j) is %s', (text, expected) => expect(isHtml(text)).toBe(expected))
