import type { SpeechTask } from '@/shared/records/ai'
import { onScopeDispose, ref, shallowRef } from 'vue'
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'

const pingInterval = 120_000

/**
 * The service's record of what is said in the lesson. It lives as long as it is pinged; `onLost` is called when the
 * service has ended it, for example while the computer was asleep.
 */
export function useSpeechTask(onLost: () => void) {
  const task = shallowRef<SpeechTask | null>(null)
  const heartbeatTimer = ref<number>()

  async function createTask(): Promise<SpeechTask | undefined> {
    const reply = await callService('POST', API.create_lecture_assistant_speech_task, {})
    if (!reply.ok) {
      console.error('createTask:', reply)
      return undefined
    }
    const { taskId } = (task.value = reply.data)
    stopPinging()
    heartbeatTimer.value = window.setInterval(async () => {
      const pinged = await callService('POST', API.ping_lecture_assistant_speech_task, { taskId })
      if (!pinged.ok && pinged.reason === 'refused' && task.value?.taskId === taskId) onLost()
    }, pingInterval)
    return reply.data
  }

  async function stopTask(): Promise<void> {
    const taskId = task.value?.taskId
    if (!taskId) return
    const reply = await callService('POST', API.stop_lecture_assistant_speech_task, { taskId })
    // A new task may have begun meanwhile.
    if (reply.ok && task.value?.taskId === taskId) stopPinging()
  }

  const stopPinging = () => window.clearInterval(heartbeatTimer.value)

  onScopeDispose(stopPinging)
  return { task, heartbeatTimer, createTask, stopTask }
}
