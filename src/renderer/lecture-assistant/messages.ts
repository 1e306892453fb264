/*
 * Wraps two bridge channels, so that callers pass a typed message without having to name the
 * channel.
 */
import { bridge } from '@/renderer/common/bridge'
import type { ProcessMessage } from '@/shared/process-messages'

export const sendMsgToMain = (message: ProcessMessage<'main'>): void =>
  bridge.send('send-msg-to-main', message)

export const sendMsgToInstruction = (message: ProcessMessage<'instruction'>): void =>
  bridge.send('send-msg-to-assistant-instruction', message)
