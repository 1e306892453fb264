import type { Ops } from '../../core/ops'
import { addToTimeline } from '../timeline/timeline'
import { findPost } from './posts'

export function postOps(ops: Ops): void {
  ops.presenter('sendpost', ({ lesson, person, message, broadcast }) => {
    const post = findPost(lesson, message.postid)
    if (!post) return
    const anon = !person.settings['show_user_profile']
    post.shared = { anon }
    const entry = addToTimeline(lesson, { type: 'post', postid: post.id, anon })
    broadcast({ op: 'sendpost', lessonid: lesson.id, post: entry })
  })

  // From a teacher's phone.
  ops.relayFrom('teacher', 'showpost')
}
