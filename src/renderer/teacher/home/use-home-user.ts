import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { indexIpc } from '@/renderer/common/index-ipc'
import { request } from '@/renderer/common/request'
import { session } from '@/renderer/common/session'
import { useTimers } from '@/renderer/common/use-timers'
import type { AIAgent } from '@/shared/records/ai'
import type { User } from '@/shared/records/user'
import { useStore } from '@/store'
import { getCurrentScope, onScopeDispose, shallowRef } from 'vue'
import { useUserSettings } from '../common/user-settings'

/** Finds out who is signed in and tells everybody who needs to know. */
export function useHomeUser() {
  const { state, dispatch } = useStore()
  const { fetchRemoteUserInfo } = useUserSettings()
  const { after } = useTimers()
  const page = getCurrentScope()!
  const userInfo = shallowRef<User>()

  // With the user the add-in gets the session's cookie, and the main process reads that first. A lesson that
  // is entered meanwhile needs him at once.
  let unpublished: User | undefined
  function publish(): void {
    if (unpublished) dispatch('setUser', unpublished)
    unpublished = undefined
  }
  onScopeDispose(publish)

  /** Fails when nobody is signed in. */
  async function fetchUserInfo(): Promise<void> {
    const user = await fetchRemoteUserInfo()
    if (!page.active) return
    userInfo.value = user
    session.userId = user.id
    localStorage.setItem('user', JSON.stringify(user))
    indexIpc.sendLoginUserInfo(user)
    unpublished = user
    after(1000, publish)
    void getAIAgents(user)
  }

  /** While the service is slow: whom the last sign-in left in the store. */
  function showKnownUser(): void {
    userInfo.value ??= state.user ?? undefined
  }

  /** He is signing out. */
  function forgetUser(): void {
    unpublished = undefined
  }

  return { userInfo, fetchUserInfo, showKnownUser, forgetUser }
}

async function getAIAgents({ id: uid }: User): Promise<void> {
  const agents = await fetchAgents().catch(error => {
    console.error('getAIAgentList:', error)
    return undefined
  })
  useStore().dispatch('setAgents', agents ?? [])
  const showReference = localStorage.getItem(`AI_ASSISTANT_TOOLBAR_DISABLE_KEY_${uid}`) === null
  bridge.send('ai-agents', { uid, agents: agents ?? [], ...(agents && { showReference }) })
}

async function fetchAgents(): Promise<AIAgent[]> {
  const reply = await request.get<{ results?: AIAgent[] }>(API.get_ai_agent_list, { source: 'desktop' })
  return (reply?.success && reply.data?.results) || []
}
