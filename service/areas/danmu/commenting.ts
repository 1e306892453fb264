/*
 * Makes a simulated student send random danmu at irregular intervals. Socket messages switch a
 * flag on and off, and a repeating timer reads it before each post, so the timer runs on while
 * danmu are off and sends nothing.
 */
import type { Behaviour } from '../simulated-class/student'

// prettier-ignore
const comments = [
  '老师，这个公式怎么推导的？', '听懂了', '这个例子很清楚', '能再讲一遍极限的定义吗', '导数就是切线的斜率',
  '原来积分是求面积', '连续不一定可导', '这道例题考试会考吗', '函数图像好直观', '老师讲得真好', '公式有点多',
  '极限和导数有什么关系', '明白了，谢谢老师', '板书看不清', '求导的链式法则总是忘', '可以再举一个例子吗',
  '泰勒公式太神奇了', '作业第三题不会做', '积分比导数难', '先画函数图像再计算', '证明的思路很巧妙', '赞', '666',
  '中值定理的条件是什么', '微分和导数一样吗', '这个方法学会了', 'Could you show the last slide again?',
  'The derivative is the slope', 'Great example!', 'Why does the limit exist?',
]

/** Sends danmu while they are on. The class option `danmuPause` is a student's mean pause in milliseconds. */
export const commenting: Behaviour = student => {
  // A missing, unreadable or zero option falls back to 40 seconds.
  const pause = Number(student.options['danmuPause']) || 40_000
  let enabled = false
  // A student may join while danmu are already on, and then no `turnondanmu` follows to say so.
  student.on('hello', ({ danmu }) => (enabled = Boolean(danmu)))
  student.on('turnondanmu', () => (enabled = true))
  student.on('turnoffdanmu', () => (enabled = false))

  function send() {
    const body = { lessonId: student.lessonId, message: student.dice.pick(comments), wordCloud: true }
    return enabled && student.phone.post('/api/v3/lesson/danmu/send', body)
  }
  // The pause is the middle of this range: 40,000 gives 0 to 80,000 ms.
  student.every([0, 2 * pause], send)
}
