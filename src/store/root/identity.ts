import type { Roles } from '@/shared/constants'
import type { AIAgent } from '@/shared/records/ai'
import type { ServerInfo } from '@/shared/records/server'
import type { User } from '@/shared/records/user'
import { setters } from '../setters'

export interface IdentityState {
  /** Null when signed out. */
  user: User | null
  /** Bearer token that the last lesson check-in returned. */
  auth: string
  /** The service's session cookie, for the presentation add-in. */
  sid: string
  /** In the current lesson. */
  role: Roles
  agents: AIAgent[]
  serverInfo: ServerInfo
  /** Whose sign-ins at outside sites the browser keeps: the server's index and the user's id. */
  outsideUser: string
  /** The last link of our own scheme that was opened; cleared once used. */
  deepLinks: string | null
  reLogin: boolean
}

export const identityState = (): IdentityState => ({
  user: null,
  auth: '',
  sid: '',
  role: 1,
  agents: [],
  serverInfo: { name: '', domain: '', logo: '', index: -1 },
  outsideUser: '',
  deepLinks: null,
  reLogin: false,
})

export const identityMutations = setters<IdentityState>()({
  setUser: 'user',
  setAuth: 'auth',
  setSid: 'sid',
  setRole: 'role',
  setAgents: 'agents',
  setServerInfo: 'serverInfo',
  setOutsideUser: 'outsideUser',
  setDeepLinks: 'deepLinks',
  setReLogin: 'reLogin',
})
