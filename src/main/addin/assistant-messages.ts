import { lumo } from '../lumo'
import type { AddinHandlers } from './global-events'

/** The add-in's messages for the lesson-prep assistant and its toolbar. */
export const assistantMessages: AddinHandlers = {
  /** The add-in asks whether it may show the assistant's buttons. */
  prepassistantpermission({ userid }) {
    if (!lumo.AIAgents) return
    const { uid, agents } = lumo.AIAgents
    lumo.store.dispatch('sendAddinMsg', {
      op: 'prepassistantpermission',
      userid,
      permission: String(userid) === String(uid) && agents.length > 0,
      showbtns: Boolean(lumo.AICourseShowReference),
    })
  },
}
