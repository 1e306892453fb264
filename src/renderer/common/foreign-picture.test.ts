/*
 * Checks which address a page gets for a picture, depending on its host and scheme.
 */
import { deployment } from '@/shared/deployment'
import { expect, it } from 'vitest'
import { foreignPicture } from './foreign-picture'

const stored = `${deployment.objectStorage.public}post/1.jpg`
const small = 'imageView2/2/w/568'

// For a stored picture the query is replaced by the card's width, and only a `vframe` part
// survives, joined by a bar. Anything but https gives nothing.
it.each([
  [stored, `${stored}?${small}`],
  [`${stored}?imageView2/2/w/99999`, `${stored}?${small}`],
  [`${stored}?x=1`, `${stored}?${small}`],
  [`${stored}?vframe/jpg/offset/1`, `${stored}?vframe/jpg/offset/1|${small}`],
  ['https://a.example/1?b=c', '/foreign-picture/https%3A%2F%2Fa.example%2F1%3Fb%3Dc'],
  ['http://a.example/1', ''],
  ['data:image/svg+xml,<svg/>', ''],
  ['default', ''],
])('a card shows %s as %s', (address, shown) => expect(foreignPicture(address, 'card')).toBe(shown))
