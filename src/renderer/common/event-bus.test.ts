/*
 * Checks how the bus delivers messages, contains errors and types its commands. The bus is one
 * object for the whole module, so handlers that a test leaves subscribed are still there in the
 * next one.
 */
import { BusTopic, LessonBusCommand } from '@/shared/constants'
import { expect, it, vi } from 'vitest'
import { eventBus } from './event-bus'

it('delivers a message to the handlers of its topic, in order, until they unsubscribe', () => {
  const heard: string[] = []
  // Unsubscribes in the middle of a delivery. `off` stores a new array, so the running loop still
  // reaches the second handler, and "close" no longer reaches this one.
  const first = () => {
    heard.push('first')
    leave()
  }
  const leave = eventBus.on(BusTopic.ROLLCALL, first)
  eventBus.on(BusTopic.ROLLCALL, message => {
    heard.push(message.command === 'end' ? `end ${message.val.uid}` : message.command)
  })
  eventBus.on(BusTopic.LESSON, () => heard.push('lesson'))

  eventBus.emit(BusTopic.ROLLCALL, { command: 'end', val: { uid: 7 } })
  eventBus.emit(BusTopic.ROLLCALL, { command: 'close' })
  eventBus.emit(BusTopic.SCREENSHOT, { command: 'Reset' })
  expect(heard).toEqual(['first', 'end 7', 'close'])
})

it('a failing handler is logged and does not stop the others', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const error = new Error('no lesson')
  const next = vi.fn()
  eventBus.on(BusTopic.LESSON, () => {
    throw error
  })
  eventBus.on(BusTopic.LESSON, next)
  eventBus.emit(BusTopic.LESSON, { command: LessonBusCommand.STOP_SPEECH_TASK })
  expect(next).toHaveBeenCalledOnce()
  expect(log).toHaveBeenCalledWith('[LESSON] exception:%s', error)
  log.mockRestore()
})

it('command and arguments belong together', () => {
  // @ts-expect-error the file is missing
  eventBus.emit(BusTopic.UPLOAD, { command: 'CompleteUpload' })
  // @ts-expect-error not a command of this topic
  eventBus.emit(BusTopic.UPLOAD, { command: 'Reset' })
})
