/*
 * Offers sending and paged reading of a lesson's danmu over HTTP.
 */
import type { Router } from '../../core/router'
import { danmuOf, sendDanmu } from './danmu'

export function danmuRoutes(routes: Router): void {
  // Trimming comes before the length check, so a message of blanks counts as empty and is refused.
  routes.inLesson('POST', '/api/v3/lesson/danmu/send', call =>
    sendDanmu(call, call.text('message').trim(), call.flag('wordCloud')),
  )

  routes.inLesson('GET', '/api/v3/lesson/danmu/lesson/get', ({ lesson, number }) => {
    const size = number('pageSize') ?? 20
    // Pages count from 1: page 3 of 20 starts at 40. A page past the end is an empty list.
    const from = ((number('pageNum') ?? 1) - 1) * size
    return {
      dataList: danmuOf(lesson)
        .sent.toReversed()
        .slice(from, from + size),
    }
  })
}
