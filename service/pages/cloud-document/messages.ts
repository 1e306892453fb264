/*
 * Sends the page's messages to the client. The two narrower senders add a `type`, and `tell` marks
 * the result with its sender before passing it on.
 */
import type { WpsPageMessage, PresentationMessage } from '@/shared/cloud-document'
import type { WPSStates } from '@/shared/constants'
import { tellClient } from '../embedded'

export const tell = (message: WpsPageMessage) => tellClient({ from: 'wpsControl', ...message })
export const tellStatus = (op: WPSStates) => tell({ type: 'wpsStatus', op })
export const tellPresentation = (message: PresentationMessage) => tell({ type: 'presentation', ...message })
