/*
 * Gives out board ids and saves covers to the timeline. Creating comes first, since a cover is
 * accepted only for an id in the lesson's set.
 */
import { refusal, ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { addToTimeline } from '../timeline/timeline'
import { boardsOf } from './boards'

export function boardRoutes(routes: Router): void {
  routes.teaching('POST', '/api/v3/lesson/share/create_board_cover', ({ world, lesson }) => {
    const boardId = String(world.newId())
    boardsOf(lesson).add(boardId)
    return { boardId }
  })

  routes.teaching('POST', '/api/v3/lesson/share/save_board_cover', ({ lesson, request, text }) => {
    const boardid = text('boardId')
    // A missing address becomes the text "undefined", which then fails the test for http or https.
    const url = String((request.fields.proxyData as { url?: unknown } | null)?.url)
    if (!boardsOf(lesson).has(boardid) || !/^https?:\/\//.test(url))
      throw new ServiceError(refusal.notAllowed, '参数错误')
    addToTimeline(lesson, { type: 'board', action: 'autosave', boardid, url })
  })
}
