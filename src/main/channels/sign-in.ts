import type { AIAgents } from '@/shared/channels/sign-in'
import { app } from '@/shell'
import { sendAssistantPermission } from '../addin/assistant-messages'
import { clearUserCookies, csrfToken, getTargetCookie, storeSession } from '../cookies'
import { lumo } from '../lumo'
import { allowSignOn } from '../service-requests'
import { directorWindow, saveDirector } from '../windows/director-windows'
import { followUser } from '../windows/user-windows'
import { answer, listen } from './answer'

export function answerSignIn(): void {
  listen('signed-in', storeSession)
  answer('login-user-info', user => {
    lumo.user = { ...lumo.user, ...user }
    return storeSession()
  })
  answer('user-lang', async () => (await getTargetCookie('django_language')) ?? app.getLocale())
  answer('csrf-token', csrfToken)
  answer('allow-sign-on', allowSignOn)
  answer('save-director', saveDirector)
  listen('leave-director', () => directorWindow.destroy())
  listen('user-logout', clearUserCookies)
  followUser()
  listen('ai-agents', onAIAgents)
  listen('main-renderer-ready', onPageReady)
}

const firstPause = 10_000
let agentsPause = firstPause
let agentsRetry: NodeJS.Timeout | undefined

function onAIAgents(record: AIAgents | undefined): void {
  if (!record) return
  const { uid, agents, showReference = true } = record
  lumo.AIAgents = record
  lumo.AICourseShowReference = showReference
  sendAssistantPermission(uid, Array.isArray(agents) && agents.length > 0)
  clearTimeout(agentsRetry)
  if (record.showReference !== undefined) {
    agentsPause = firstPause
    return
  }
  // The request has failed, and the add-in hides its assistant. The home page asks again, as at the add-in's request.
  const question = { op: 'prepassistantpermission', userid: uid } as const
  agentsRetry = setTimeout(() => lumo.store.dispatch('setAddinMsg', question), agentsPause)
  agentsPause = Math.min(2 * agentsPause, 600_000)
}

/** The page can take the add-in's messages now; those that came too early are replayed in their order. */
function onPageReady(): void {
  if (lumo.isReady) return
  lumo.isReady = true
  console.log('main-renderer-ready')
  lumo.main.send('main-params', { logFilePath: lumo.logFilePath })
  for (const message of lumo.addinMsgQueue.splice(0)) {
    const isLogin = message.op === 'login'
    if (isLogin) lumo.main.show()
    // Signing in navigates the page, so it is delayed until the other messages are handled.
    setTimeout(
      () => {
        lumo.store.dispatch('setAddinMsg', message)
        console.log('msgQueue msg:', message.op)
      },
      isLogin ? 500 : 0,
    )
  }
}
