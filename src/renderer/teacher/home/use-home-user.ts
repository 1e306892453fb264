import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService, type CallFailure } from '@/renderer/common/call-service'
import { sleep } from '@/renderer/common/common-utils'
import { indexIpc } from '@/renderer/common/index-ipc'
import { session } from '@/renderer/common/session'
import { AI_ASSISTANT_TOOLBAR_DISABLE_KEY } from '@/shared/ai-constants'
import type { AIAgent } from '@/shared/records/ai'
import { sameId } from '@/shared/records/id'
import type { User } from '@/shared/records/user'
import { useStore } from '@/store'
import { getCurrentScope, shallowRef } from 'vue'
import { useUserSettings } from '../common/user-settings'

const retryDelays = [1000, 2000, 4000, 8000, 8000]

/** Loads the signed-in user and publishes it to the store, the main process and the add-in. */
export function useHomeUser() {
  const { state, dispatch } = useStore()
  const { fetchRemoteUserInfo } = useUserSettings()
  const page = getCurrentScope()!
  const userInfo = shallowRef<User>()

  let hasSignedOut = false
  let hadFailure = false
  /** A short failure of the service does not lead a known teacher to the login page. */
  async function fetchPatiently(): Promise<User> {
    hadFailure = false
    for (const delay of retryDelays) {
      try {
        return await fetchRemoteUserInfo()
      } catch (failure) {
        // A new sign-in has a token, and no user yet.
        const isKnown = state.user !== null || session.Authorization !== ''
        if (!page.active || !isKnown || !(failure as CallFailure).isTemporary) throw failure
        hadFailure = true
        await sleep(delay)
      }
    }
    return fetchRemoteUserInfo()
  }

  /** Resolves to whether the service has failed before it answered. Rejects when signed out. */
  async function fetchUserInfo(): Promise<boolean> {
    const user = await fetchPatiently()
    if (!page.active) return false
    session.userId = user.id
    localStorage.setItem('user', JSON.stringify(user))
    await indexIpc.sendLoginUserInfo(user)
    if (hasSignedOut) return false
    // What the user can open from now on finds it in the store.
    dispatch('setUser', user)
    userInfo.value = user
    void getAIAgents(user)
    return hadFailure
  }

  /** While the service is slow, shows the user cached in the store. */
  function showKnownUser(): void {
    userInfo.value ??= state.user ?? undefined
  }

  /** Called on sign-out. */
  function forgetUser(): void {
    hasSignedOut = true
  }

  return { userInfo, fetchUserInfo, getAIAgents, showKnownUser, forgetUser }
}

async function getAIAgents({ id: uid }: User): Promise<void> {
  const agents = await fetchAgents()
  // Somebody else may have signed in meanwhile.
  if (!sameId(session.userId, uid)) return
  useStore().dispatch('setAgents', agents ?? [])
  const showReference = localStorage.getItem(`${AI_ASSISTANT_TOOLBAR_DISABLE_KEY}_${uid}`) === null
  bridge.send('ai-agents', { uid, agents: agents ?? [], ...(agents && { showReference }) })
}

/** Undefined if the request fails; a refusal means that the user has none. */
async function fetchAgents(): Promise<AIAgent[] | undefined> {
  const reply = await callService('GET', API.get_ai_agent_list, { source: 'desktop' })
  if (reply.ok || !reply.isNetworkError) return reply.data?.results ?? []
  console.error('getAIAgentList:', reply.message)
  return undefined
}
