/*
 * Makes simulated students work on study tasks. On `sendinstr` a student may join, asks the task's
 * prompt first and then picks further questions, until the dice or `instrfinished` stops the
 * repetition. `tasks` holds the function that stops each one.
 */
import { sameId, type Id } from '@/shared/records/id'
import type { Behaviour } from '../simulated-class/student'

const furtherQuestions = [
  '可以再举一个例子吗？',
  '这一步为什么成立？请列出公式。',
  '我的理解对吗：条件变了，结论也会变。',
  '请用表格比较一下这两种情况。',
  '考试会怎么考这个知识点？',
  'Could you explain it in English, please?',
]

/** Most students work on a study task. The class option `studyPause` is their mean pause in milliseconds. */
export const studying: Behaviour = student => {
  // A missing option gives NaN, which like 0 falls back to 20,000.
  const pause = Number(student.options['studyPause']) || 20_000
  const tasks = new Map<string, () => void>()

  async function promptOf(task: Id): Promise<string> {
    const reply = await student.phone.get('/phone/calls/study-tasks')
    const running = reply['tasks'] as { taskId: Id; prompt: string }[]
    return running.find(({ taskId }) => sameId(taskId, task))?.prompt.replace(/[[\]]/g, '') ?? ''
  }

  student.on('sendinstr', ({ it: { task } }) => {
    if (!student.dice.chance(0.85)) return
    let hasStarted = false
    let isAsking = false
    const stop = student.every([0, 2 * pause], async () => {
      if (isAsking) return
      // Only a student who has asked before can give up. With a chance of 0.3 each time, one asks
      // about 3.3 questions on average if the task runs on.
      if (hasStarted && student.dice.chance(0.3)) return tasks.get(String(task))?.()
      isAsking = true
      try {
        const question = hasStarted ? student.dice.pick(furtherQuestions) : await promptOf(task)
        hasStarted = true
        await student.phone.post('/phone/calls/study-task', { taskId: task, question })
      } finally {
        isAsking = false
      }
    })
    tasks.set(String(task), stop)
  })
  student.on('instrfinished', ({ task }) => tasks.get(String(task))?.())
}
