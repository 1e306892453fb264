/*
 * Makes simulated students write posts through the same HTTP endpoint that real clients use.
 */
import type { Behaviour } from '../simulated-class/student'

const texts = [
  '我觉得导数就是函数在某一点的变化率。',
  '这是我画的函数图像，请老师看看对不对。',
  '极限存在的条件是左极限等于右极限。',
  '用洛必达法则之前，要先判断是不是未定式。',
  '积分可以理解为无数个小矩形的面积之和。矩形越窄，面积的和就越接近曲线下方真正的面积，这正是极限的思想。',
  '我们小组用两种方法计算，结果一样。',
  '连续的函数一定可导吗？绝对值函数好像是一个反例。',
  '先求导数，再找驻点，最后比较端点的函数值。',
  'The derivative tells us how fast a function changes.',
  'Is the area under this curve finite?',
]

/** Posts now and then, often with a picture. The class option `postPause` is the mean pause in milliseconds. */
export const posting: Behaviour = student => {
  const { dice, options, person } = student
  // A missing, non-numeric or zero option falls back to 400,000 ms.
  const pause = Number(options['postPause']) || 400_000

  student.every([0, 2 * pause], () => {
    // The path is absolute, so only the origin of the avatar's address is kept.
    const sketch = new URL(`/sketches/${Math.floor(dice.between([0, 60]))}.svg`, person.avatar)
    const picture = dice.chance(0.45) ? sketch.href : ''
    // Text is left out only when there is a picture, because a post with neither is refused.
    const content = picture && dice.chance(0.25) ? '' : dice.pick(texts)
    return student.phone.post('/api/v3/lesson/tougao/add', { content, picture })
  })
}
