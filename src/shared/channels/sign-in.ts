import type { AIAgent } from '../records/ai'
import type { Id } from '../records/id'
import type { User } from '../records/user'

/** The first page's start, and who is signed in. */
export interface Channels {
  sends: {
    /** The main window's page is ready. */
    'main-renderer-ready': void
    /** The service has just set the session cookie. */
    'signed-in': void
    'user-logout': void
    /** Closes the director, whose user has signed out. */
    'leave-director': void
    /** Which AI agents the signed-in teacher has, and whether the add-in may show the assistant's buttons. */
    'ai-agents': AIAgents
  }
  calls: {
    /** Resolves once the store has the session cookie, which the add-in gets along with the user. */
    'login-user-info': (user: User) => void
    /**
     * Saves what is open in the director before its user signs out. False if that failed or a lesson is on air, about
     * which the director then asks.
     */
    'save-director': () => boolean
    /** The language of the service's site or of the system, such as "zh-CN" or "en-US". */
    'user-lang': () => string
    /** The service's cookie "csrftoken", or an empty text. */
    'csrf-token': () => string
    /** The service has given this page a token for a sign-on link, which a frame may now open. */
    'allow-sign-on': (token: string) => void
  }
  notices: {
    'main-params': { logFilePath: string | null }
  }
}

export interface AIAgents {
  uid: Id
  agents: AIAgent[]
  /** Defaults to true. Absent if the agents could not be loaded. */
  showReference?: boolean
}
