/*
 * Keeps a person's conversations about an entity and streams replies to the messages in them. A
 * conversation must be created before a message can be sent to it. Sending stores the question and
 * a still empty answer at once, and the stream then fills that same answer object, so the history
 * shows a reply as far as it has come. Access by id goes through findConversation, which refuses
 * another owner's conversation just like a missing one. The chart route serves the images that
 * composeReply links to.
 */
import { Readable } from 'node:stream'
import type { SendMessageRequest } from '@/shared/endpoints/ai-agents'
import type { TalkRecord } from '@/shared/records/ai'
import { badRequest, refusal, ServiceError } from '../../core/errors'
import { Raw, type Call, type Router } from '../../core/router'
import { allCapabilities } from './agents'
import { composeReply } from './compose-reply'
import {
  conversationRecord,
  conversationsOf,
  findConversation,
  talkPage,
  type StoredConversation,
} from './conversations'
import { scriptsOf, sendReply } from './reply-stream'
import { drawChart } from './word-chart'

const path = '/c27/online_courseware/capability-conversation/'

/**
 * Creating and listing both build the key here, so the two compare equal as plain strings.
 */
const entityOf = ({ text }: Call) => `${text('entity_type')}/${text('entity_id')}`

/** Conversations, their history, and the streamed replies. */
export function chatRoutes(routes: Router): void {
  routes.signedIn('GET', path, call => {
    const entity = entityOf(call)
    const results = [...conversationsOf(call.world).values()]
      .filter(one => one.owner === call.person && one.capabilityId === call.number('capability_id'))
      .filter(one => one.entity === entity)
    // A Map keeps the order of insertion, so reversing puts the newest conversation first.
    return { results: results.map(conversationRecord).reverse() }
  })

  routes.signedIn('POST', path, call => {
    const { world, person: owner, text, number } = call
    const capabilityId = number('capability_id')!
    if (!allCapabilities(world).some(({ id }) => id === capabilityId)) {
      throw new ServiceError(refusal.notAllowed, '智能体不存在')
    }
    const entity = entityOf(call)
    const conversation: StoredConversation = {
      id: world.newId(),
      owner,
      capabilityId,
      entity,
      name: text('name'),
      created: new Date(),
      talks: [],
    }
    conversationsOf(world).set(conversation.id, conversation)
    return conversationRecord(conversation)
  })

  routes.signedIn('DELETE', `${path}{pk}/`, ({ world, person, number }) => {
    // The lookup throws before anything is deleted when the id is unknown or belongs to someone
    // else.
    conversationsOf(world).delete(findConversation(world, person, number('pk')).id)
  })

  routes.signedIn('GET', `${path}{pk}/talk_records/`, ({ world, person, number }) => {
    const conversation = findConversation(world, person, number('pk'))
    const results = talkPage(conversation, number('page') ?? 1, number('page_size') ?? 20)
    // The total counts single talks, so one message and its reply add two.
    return { results, total_count: conversation.talks.length }
  })

  routes.signedIn(
    'POST',
    '/api/v3/ai/online-courseware/capability-conversation/send-message-stream',
    ({ world, person, number, request }) => {
      const { talks } = findConversation(world, person, number('conversationId'))
      const { content } = (request.fields as unknown as SendMessageRequest).messageInfo
      const question: TalkRecord = { id: world.newId(), user_id: person.id, content }
      const answer: TalkRecord = {
        id: world.newId(),
        ask_id: question.id,
        user_id: 0,
        content: '',
        is_like: 0,
      }
      talks.push(question, answer)
      const { pace, next } = scriptsOf(world)
      // A queued script is used up by one message and overrides the pace field by field: 24 and
      // 250 with a queued delay of 0 give length 24 and delay 0. An empty queue gives undefined,
      // which spreads to nothing.
      const script = { ...pace, ...next.shift() }
      const text = script.text ?? composeReply(content, world.host)
      const signal = AbortSignal.any([request.hungUp, world.discarded])
      return new Raw(
        Readable.from(sendReply(text, question, answer, script, signal)),
        'text/plain; charset=utf-8',
      )
    },
  )

  routes.open('GET', '/word-chart/{values}.png', ({ text }) => {
    const values = text('values').split('-').slice(0, 20).map(Number)
    // Text that isn't a number became NaN, which fails this comparison too.
    if (!values.every(value => value >= 0)) throw badRequest('values?')
    return new Raw(drawChart(values), 'image/png')
  })
}
