/*
 * Keeps each lesson's posts in two lists, the live ones and the withdrawn ones, and holds the
 * rules for adding, withdrawing, reading and paging them. Adding, withdrawing or first reading a
 * post changes the number of unread posts, which is then counted afresh and pushed to the add-in.
 * Routes turn posts into client records with `postRecord`.
 */
import type { PostQuery } from '@/shared/endpoints/posts'
import { sameId, type Id } from '@/shared/records/id'
import type { ListedPost, StudentPost } from '@/shared/records/responses'
import { refusal, ServiceError } from '../../core/errors'
import type { LessonCall } from '../../core/router'
import { perLesson } from '../../core/state'
import type { Lesson } from '../lessons/lessons'
import type { Person } from '../people/people'

export interface Post extends Pick<StudentPost, 'picture' | 'video'> {
  id: number
  /** Its position among the lesson's posts, withdrawn ones included. */
  index: number
  author: Person
  content: string
  createdAt: number
  read: boolean
  /** Set once the teacher has sent it to the class. */
  shared?: { anon: boolean }
}

/**
 * The refusal text in `addPost` names this number too, so the two change together.
 */
const maxLength = 1000

/** Oldest first. */
export const postsOf = perLesson((): Post[] => [])

export const withdrawnPostsOf = perLesson((): Post[] => [])

export const findPost = (lesson: Lesson, id: Id) => postsOf(lesson).find(post => sameId(post.id, id))

/**
 * All checks come before the first write, so a refused post leaves no trace. The post must be in
 * the list before `pushUnread` counts it.
 */
export function addPost(call: LessonCall, fields: Pick<Post, 'content' | 'picture' | 'video'>): Post {
  const { world, lesson, person } = call
  if (lesson.endedAt) throw new ServiceError(refusal.lessonOver, '老师已经下课了')
  if (!fields.content && !fields.picture && !fields.video) throw new ServiceError(400, '投稿内容不能为空')
  if (fields.content.length > maxLength) throw new ServiceError(400, '投稿最多1000字')
  // Withdrawn posts count too, so a position is not given out twice. After three posts, one of
  // them withdrawn, the next gets 2 + 1 = 3.
  const index = postsOf(lesson).length + withdrawnPostsOf(lesson).length
  const post = { ...fields, id: world.newId(), index, author: person, createdAt: Date.now(), read: false }
  postsOf(lesson).push(post)
  pushUnread(call)
  return post
}

export function withdrawPost(call: LessonCall, id: Id): void {
  const post = findPost(call.lesson, id)
  // An unknown id gives undefined here and so gets the same refusal as someone else's post.
  // Authors are compared as objects, not by id.
  if (post?.author !== call.person) throw new ServiceError(refusal.notAllowed, '投稿不存在')
  const posts = postsOf(call.lesson)
  withdrawnPostsOf(call.lesson).push(...posts.splice(posts.indexOf(post), 1))
  // Withdrawing a post that was already read leaves the unread count as it is.
  if (!post.read) pushUnread(call)
}

export function markRead(call: LessonCall, posts: Post[]): void {
  // This also ends the call for an empty list, so no needless count is pushed.
  if (posts.every(post => post.read)) return
  for (const post of posts) post.read = true
  pushUnread(call)
}

function pushUnread({ sockets, lesson }: LessonCall): void {
  const number = postsOf(lesson).filter(post => !post.read).length
  sockets.push(lesson.id, { op: 'unreadpost', lessonid: lesson.id, number }, { role: 'addin' })
}

/** The posts next to the cursor. An unknown cursor gives none. */
export function pageOf(posts: Post[], { start, count, direction, include }: Omit<PostQuery, 'type'>): Post[] {
  // `toReversed` makes a copy; reversing in place would turn the lesson's stored order around.
  const ordered = direction === 1 ? posts.toReversed() : posts
  if (sameId(start, -1)) return ordered.slice(0, count)
  const at = ordered.findIndex(post => sameId(post.id, start))
  // With ids 11, 12, 13, cursor 12 and count 1, `at` is 1: the page is 12 with `include` and 13
  // without.
  return at < 0 ? [] : ordered.slice(include ? at : at + 1).slice(0, count)
}

/**
 * The author is named in every record; `postDetail` blanks the name where it must stay hidden.
 */
export const postRecord = ({ id, author, content, picture, video, createdAt }: Post): ListedPost => ({
  tougaoId: id,
  content,
  picture,
  thumb: picture && `${picture}?imageView2/2/w/568`,
  video,
  userName: author.name,
  userAvatar: author.avatar,
  createTime: createdAt,
})
