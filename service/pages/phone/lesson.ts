import { reactive, ref } from 'vue'
import type { LessonSocketMessage } from '@/shared/records/lesson'
import { post, socketAddress } from './service'

export interface EnteredLesson {
  lessonId: string
  courseName: string
  classroomName: string
  identityId: number
  lessonToken: string
}

export const lesson = ref<EnteredLesson>()

/** Checks in by a code that the class was shown. */
export async function enterLesson(inviteCode: string): Promise<void> {
  // 1: a phone that scanned or typed the code
  lesson.value = await post('/api/v3/lesson/checkin', { inviteCode, source: 1, joinIfNotIn: true })
}

/** The phone's connection to the lesson, until `close`. Every message is kept, newest first. */
export function joinLesson({ lessonId, identityId, lessonToken }: EnteredLesson) {
  const state = reactive({ open: false, over: false, messages: [] as LessonSocketMessage[] })
  let socket: WebSocket
  let retry = 0

  function connect() {
    socket = new WebSocket(socketAddress)
    socket.onopen = () =>
      send({
        op: 'hello',
        userid: identityId,
        role: 'student',
        auth: lessonToken,
        lessonid: lessonId,
        version: 5,
      })
    socket.onmessage = ({ data }: MessageEvent<string>) => {
      const message = JSON.parse(data) as LessonSocketMessage
      if (message.op === 'hello') state.open = true
      if (message.op === 'lessonfinished') state.over = true
      state.messages.unshift(message)
      state.messages.length = Math.min(state.messages.length, 100)
    }
    socket.onclose = () => {
      state.open = false
      if (!state.over) retry = window.setTimeout(connect, 1500)
    }
  }
  const send = (message: LessonSocketMessage) => socket.send(JSON.stringify(message))
  connect()

  return {
    state,
    send,
    close() {
      clearTimeout(retry)
      socket.onclose = null
      socket.close()
    },
  }
}
