import type { Ops } from '../../core/ops'
import { sentProblemsOf } from './problems'

export function problemOps(ops: Ops): void {
  ops.anyone('probleminfo', ({ lesson, message, answer }) => {
    const sent = sentProblemsOf(lesson).get(String(message.problemid))
    if (!sent) return
    const { id: problemid, dt, limit } = sent
    answer({ op: 'probleminfo', lessonid: lesson.id, problemid, now: Date.now(), dt, limit })
  })

  // Echoed to the sender too: the class screen's pages open and close on these.
  for (const op of ['postproblemresult', 'closeproblemresult', 'closemask'] as const) {
    ops.teacher(op, ({ broadcast }) => broadcast())
  }

  // Stored too, because every page on the class screen reads the setting anew.
  ops.teacher('displayname', ({ person, message, relay }) => {
    person.settings.show_user_profile = !message.hide
    relay()
  })
}
