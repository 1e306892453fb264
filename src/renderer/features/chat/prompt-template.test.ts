// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { publicAddress } from './oss-multipart-uploader'
import { parserText, parserTextBack } from './prompt-template'

it('turns bracketed parts into tags, and back into text', () => {
  const area = document.createElement('div')
  // The `<b>` goes in as a text node, not as markup, so no such element exists afterwards.
  area.append(parserText('请讲解[知识点]，\n<b>举[三]例</b>'))
  const tags = [...area.querySelectorAll('.highlight-input-edit-tag .inner')]
  expect(tags.map(tag => tag.textContent)).toEqual(['知识点', '三'])
  expect(area.querySelector('b')).toBeNull()
  // Stands in for the teacher's typing. Reading back takes the data of the text nodes, so `<` and
  // `&` return unescaped.
  tags[0]!.textContent = '1 < 2 & 3'
  expect(parserTextBack(area)).toBe('请讲解1 < 2 & 3，\n<b>举三例</b>')
})

it('reads stored files from the content network', () => {
  const stored = 'https://bucket.oss.example.com.cn/chat/1/a(1).png?uploadId=9'
  // Only the path is taken over, which drops the query with the upload's id.
  expect(publicAddress(stored, 'https://cdn.example')).toBe('https://cdn.example/chat/1/a%281%29.png')
  expect(publicAddress(stored)).toBe('https://bucket.oss.example.com.cn/chat/1/a%281%29.png')
})
