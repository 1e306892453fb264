/*
 * Registers the HTTP calls by which the teaching side of a lesson runs its speech tasks, saves
 * recognised sentences and gets a token for reading aloud. No sound passes here: `create-task` and
 * the token call hand out what the client needs to open a WebSocket. A task named by its `taskId`
 * is looked up with `findTask`, which refuses one of another lesson.
 */
import type { LectureAssistantState } from '@/shared/constants'
import { hosts } from '../../core/address'
import type { Router } from '../../core/router'
import { issueToken } from './synthesis'
import { createTask, findTask, saveSentence, stopTask, summaryStateOf } from './tasks'

/** What a spoken wish means, as a title of the client's table. */
function intentOf(text: string): string {
  const isOff = /关|停/.test(text)
  if (text.includes('弹幕')) return isOff ? '关闭弹幕' : '打开弹幕'
  // Switching off has no title here, so "关闭点名" gives "其他", while "开始点名" gives "开启随机点名".
  return text.includes('点名') && !isOff ? '开启随机点名' : '其他'
}

export function speechRoutes(routes: Router): void {
  const path = '/api/v3/ai-lesson-companion'

  routes.teaching('POST', `${path}/create-task`, ({ world, lesson }) => {
    const { taskId, transcriptionId, credential, fileIndex } = createTask(world, lesson)
    const metingJoinUrl = `wss://${hosts.transcription}/api/ws/v1?mc=${credential}`
    return { taskId, tingwuTaskId: transcriptionId, metingJoinUrl, fileIndex }
  })

  routes.teaching('POST', `${path}/ping`, ({ world, lesson, text }) => {
    findTask(world, lesson, text('taskId'))
  })

  routes.teaching('POST', `${path}/stop-task`, ({ world, lesson, text }) => {
    stopTask(findTask(world, lesson, text('taskId')))
  })

  routes.teaching('POST', `${path}/query-task-state`, ({ world, lesson, text }) => ({
    taskState: summaryStateOf(findTask(world, lesson, text('taskId'))),
  }))

  // A missing `fileIndex` becomes 0, which is refused because files count from 1.
  routes.teaching('POST', `${path}/save-record`, ({ lesson, text, number }) =>
    saveSentence(lesson, number('fileIndex') ?? 0, number('contentIndex') ?? 0, text('content')),
  )

  routes.teaching('POST', `${path}/intent-recognize`, ({ text }) => ({ intent: intentOf(text('text')) }))

  routes.teaching('POST', `${path}/get-flowing-speech-token`, ({ world }) => issueToken(world))

  routes.teaching('POST', `${path}/update-config`, ({ lesson, number }) => {
    lesson.companionState = number('lessonCompanionPermission') as LectureAssistantState
  })
}
