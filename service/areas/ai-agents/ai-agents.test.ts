/*
 * Tests the AI agents mostly over HTTP, as a signed-in teacher. Before each test a new
 * conversation is opened with the first capability of the first agent. `ask` sends a question and
 * keeps the raw packets, `chunksOf` turns them into objects, and `talks` reads what the service
 * has stored, so that stream and history can be compared. `control` sets the pace and content of
 * replies; the last test calls `composeReply` directly.
 */
import type { StreamReplyChunk } from '@/shared/endpoints/ai-agents'
import type { AgentCapability, AIAgent, Conversation, TalkRecord } from '@/shared/records/ai'
import { beforeEach, describe, expect, it } from 'vitest'
import type { Caller } from '../../caller'
import { control, running, signedIn, useService } from '../../test-service'
import { composeReply } from './compose-reply'

useService()

const conversations = '/c27/online_courseware/capability-conversation/'
const stream = '/api/v3/ai/online-courseware/capability-conversation/send-message-stream'

let lin: Caller
let agent: AIAgent
let conversation: Conversation

beforeEach(async () => {
  await control('ai/pace', { delay: 0 })
  lin = await signedIn('林晓燕')
  const { results } = (await lin.get<{ results: AIAgent[] }>('/c27/online_courseware/lmr/agent/')).data
  agent = results[0]!
  const path = `/c27/online_courseware/lmr/agent/${agent.id}/capability/`
  const [{ id: capability_id }] = (await lin.get<[AgentCapability]>(path)).data
  const owner = { capability_id, entity_type: 5, entity_id: 0 }
  conversation = (await lin.post<Conversation>(conversations, { name: '力学.pptx', ...owner })).data
})

/** The packets of a reply, as they come. */
async function ask(content: string): Promise<Buffer[]> {
  const body = { conversationId: conversation.id, messageInfo: { template_id: 0, source: 0, content } }
  // Plain `fetch` gives access to the body while it streams; the session cookie therefore has to
  // be passed by hand.
  const response = await fetch(running.address + stream, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Cookie: lin.cookie },
    body: JSON.stringify(body),
  })
  const packets: Buffer[] = []
  // Packets stay apart, because the tests of cut replies look at where each one ends.
  for await (const packet of response.body as unknown as AsyncIterable<Uint8Array>) {
    packets.push(Buffer.from(packet))
  }
  return packets
}

/**
 * Joins the bytes before decoding, so a character split between two packets is whole again. The
 * lookarounds split only at a newline between two objects and keep the braces: `{"content":"a"}`,
 * newline, `{"content":"b"}` gives two texts that parse.
 */
const chunksOf = (packets: Buffer[]) =>
  Buffer.concat(packets)
    .toString()
    .split(/(?<=\})\n(?=\{)/)
    .map(text => JSON.parse(text) as StreamReplyChunk)

const talks = async () =>
  (
    await lin.get<{ results: TalkRecord[]; total_count: number }>(
      `${conversations}${conversation.id}/talk_records/`,
    )
  ).data

describe('a reply', () => {
  it('is composed from the question, streamed in objects, and kept', async () => {
    const chunks = chunksOf(await ask('牛顿第二定律说明力等于质量乘加速度'))
    const text = chunks.map(({ content }) => content ?? '').join('')
    expect(text).toContain('牛顿第二定律说明力等于质量乘加速度')
    expect(chunks.at(-1)).toHaveProperty('usage')
    const { results } = await talks()
    // The question stands before its answer, though pages are counted from the newest talk.
    const [question, answer] = results
    expect(chunks[0]).toMatchObject({ send_id: question!.id, reply_id: answer!.id })
    expect(answer).toMatchObject({ content: text, user_id: 0, ask_id: question!.id })
  })

  it.for(['character', 'object'] as const)('is cut inside a %s on demand', async cut => {
    await control('ai/reply', { text: '你好，世界。'.repeat(10), length: 10, delay: 20, cut })
    const packets = await ask('问')
    // The last packet is left out, since only one with a successor can show a cut.
    const pieces = packets.slice(0, -1).map(packet => packet.toString())
    // Half a character at the end of a packet decodes to U+FFFD, and a packet cut inside an object
    // lacks the closing brace.
    expect(pieces.some(piece => (cut === 'object' ? !piece.endsWith('}') : piece.endsWith('\uFFFD')))).toBe(
      true,
    )
    expect(
      chunksOf(packets)
        .map(({ content = '' }) => content)
        .join(''),
    ).toBe('你好，世界。'.repeat(10))
  })

  it('ends with an error, or without an end, on demand', async () => {
    await control('ai/reply', { text: '前文', code: 500, msg: '服务繁忙' })
    expect(chunksOf(await ask('问')).at(-1)).toMatchObject({ code: 500, msg: '服务繁忙' })
    // Without usage the stream just stops, so its last object is ordinary content.
    await control('ai/reply', { text: '前文', usage: false })
    expect(chunksOf(await ask('问')).at(-1)).toEqual({ content: '前文' })
  })
})

it('pages the history from the newest talk', async () => {
  for (let n = 0; n < 3; n++) await ask(`问题${n}`)
  const path = `${conversations}${conversation.id}/talk_records/?page_size=4&page=`
  const page = async (n: number) => (await lin.get<{ results: TalkRecord[] }>(path + n)).data.results
  // Three questions with their answers make six records. At four a page, the first holds questions
  // 1 and 2 with their answers, the second the remaining two, the third none. Answers have the
  // user id 0, so the filter leaves the questions.
  expect((await page(1)).filter(({ user_id }) => user_id).map(({ content }) => content)).toEqual([
    '问题1',
    '问题2',
  ])
  expect(await page(2)).toHaveLength(2)
  expect(await page(3)).toEqual([])
})

it('answers a new feedback with 201, and gives it back', async () => {
  await ask('问')
  const answer = (await talks()).results[1]!
  const path = `/c27/online_courseware/lmr/ai_qa/${agent.id}/step/feedback/`
  const feedback = { feed_tags: [2, 1], content: '不对', user_answer: '' }
  const send = async () =>
    (await lin.post(`${path}?university_id=1`, { ...feedback, answer_record_id: answer.id })).status
  // The calls run one after the other: the first creates the feedback, the second meets it and
  // gets 200.
  expect([await send(), await send()]).toEqual([201, 200])
  expect((await lin.get(`${path}detail/?answer_record_id=${answer.id}`)).data).toEqual(feedback)
})

it('keeps a conversation to its owner', async () => {
  const chen = await signedIn('陈志远')
  expect(await chen.get(`${conversations}${conversation.id}/talk_records/`)).toMatchObject({ success: false })
})

it('replies to a picture, a quote and a wish', () => {
  // The picture's size stands in its title, between the bars, and the quoted text between the
  // curly quotes; the reply has to pick up both.
  const prompt =
    '![用户上传图片](https://a.example/b.png "|640x480|")\n\n基于“力是物体间的作用”内容，用表格说明'
  const reply = composeReply(prompt, 'www.lumora.example')
  expect(reply).toContain('(640 × 480)')
  expect(reply).toContain('> 力是物体间的作用')
  expect(reply).toContain('| 关键词 | 次数 |')
  expect(reply).not.toContain('```')
  // This question names no form of reply, and the pattern expects a formula, a table, code and a
  // picture in that order, with English headings.
  const all = composeReply('Explain the force of gravity', 'www.lumora.example')
  expect(all).toMatch(/\$\$[\s\S]*\$\$[\s\S]*\| Term[\s\S]*```js[\s\S]*!\[Word counts\]/)
})
