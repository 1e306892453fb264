/*
 * Sends a student's post to the class on the presenter's command: the post is marked as shared,
 * entered in the lesson's timeline and broadcast.
 */
import type { Ops } from '../../core/ops'
import { addToTimeline } from '../timeline/timeline'
import { findPost } from './posts'

export function postOps(ops: Ops): void {
  ops.presenter('sendpost', ({ lesson, person, message, broadcast }) => {
    const post = findPost(lesson, message.postid)
    if (!post) return
    // The setting is read at the moment of sharing, so a later change leaves this post as it was
    // sent.
    const anon = !person.settings['show_user_profile']
    post.shared = { anon }
    const shared = { postid: post.id, anon }
    // The history has either form.
    const form = anon ? ({ type: 'share', cat: 'post' } as const) : ({ type: 'post' } as const)
    const entry = addToTimeline(lesson, { ...form, ...shared })
    const pushed = { ...entry, type: 'post' }
    broadcast({ op: 'sendpost', lessonid: lesson.id, post: pushed })
  })

  // From a teacher's phone.
  ops.relayFrom('teacher', 'showpost')
}
