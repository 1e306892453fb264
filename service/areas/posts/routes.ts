/*
 * Serves the HTTP side of posts: adding, listing, looking up by id or position, and withdrawing,
 * plus the drawn pictures of simulated students. Access is decided here for reading, while the
 * rules for adding and withdrawing sit in the functions that the routes call. Both detail routes
 * share one lookup and differ only in the test that picks the post.
 */
import { teaches } from '@/shared/constants'
import type { StudentPost } from '@/shared/records/responses'
import { refusal, ServiceError } from '../../core/errors'
import { Raw, type LessonCall, type Router } from '../../core/router'
import { roleIn } from '../lessons/lessons'
import {
  addPost,
  markRead,
  pageOf,
  postRecord,
  postsOf,
  withdrawnPostsOf,
  withdrawPost,
  type Post,
} from './posts'
import { sketch } from './sketches'

const isTeacher = ({ world, lesson, person }: LessonCall) => teaches(roleIn(world, lesson, person))

function postDetail(call: LessonCall, isWanted: (post: Post) => boolean) {
  // Withdrawn posts are looked at first, so that anyone asking for one learns that it was
  // withdrawn instead of getting the general refusal.
  if (withdrawnPostsOf(call.lesson).some(isWanted))
    throw new ServiceError(refusal.postWithdrawn, '投稿已被撤回')
  const post = postsOf(call.lesson).find(isWanted)
  const isPrivileged = post?.author === call.person || isTeacher(call)
  // A post that does not exist and one that is not yet shared get the same answer, so a classmate
  // cannot tell them apart.
  if (!post || !(post.shared || isPrivileged)) throw new ServiceError(refusal.notAllowed, '投稿不存在')
  // This is an object only for a classmate viewing an anonymous post. Otherwise it is false or
  // undefined, and spreading that adds nothing. It has to follow the record to override its names.
  const hidden = post.shared?.anon && !isPrivileged && { userName: undefined, userAvatar: undefined }
  return { ...postRecord(post), ...hidden, anon: post.shared?.anon }
}

export function postRoutes(routes: Router): void {
  routes.inLesson('POST', '/api/v3/lesson/tougao/add', call => {
    const video = call.request.fields.video as StudentPost['video']
    const post = addPost(call, {
      content: call.text('content').trim(),
      picture: call.text('picture') || undefined,
      video: video?.url ? { url: video.url, thumb: video.thumb } : undefined,
    })
    return { tougaoId: post.id }
  })

  routes.inLesson('GET', '/api/v3/lesson/tougao/list', call => {
    const { lesson, person, number, flag } = call
    const wantsAll = number('type') === 2
    if (wantsAll && !isTeacher(call)) throw new ServiceError(refusal.notAllowed, '只有老师可以查看全部投稿')
    const all = postsOf(lesson)
    // A student's own posts are listed newest first. `filter` has already made a new array, so
    // `reverse` does not touch the stored one.
    const posts = wantsAll ? all : all.filter(post => post.author === person).reverse()
    const start = number('start') ?? -1
    // This stays undefined when the client sends no direction, because the absence decides below
    // whether the posts count as read.
    const direction = number('direction')
    const page = pageOf(posts, {
      start,
      count: number('count') ?? 20,
      direction: direction === 1 ? 1 : 0,
      include: flag('include'),
    })
    // Opening the wall counts as reading everything; the viewer's look at neighbours reads nothing.
    if (wantsAll && direction === undefined) markRead(call, start === -1 ? posts : page)
    // `totalNum` is the length of the whole list that was paged, not of the page.
    return { items: page.map(postRecord), responseNum: page.length, totalNum: posts.length }
  })

  routes.inLesson('GET', '/api/v3/lesson/tougao/detail', call =>
    postDetail(call, ({ id }) => id === call.number('tougaoId')),
  )

  routes.inLesson('GET', '/api/v3/lesson/tougao/detail/index', call =>
    postDetail(call, ({ index }) => index === call.number('tougaoIndex')),
  )

  routes.inLesson('POST', '/api/v3/lesson/tougao/delete', call => withdrawPost(call, call.text('tougaoId')))

  // This route is open and takes no lesson: the number in the address alone determines the
  // picture.
  routes.open('GET', '/sketches/{n}.svg', ({ number }) => new Raw(sketch(number('n') ?? 0), 'image/svg+xml'))
}
