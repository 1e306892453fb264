// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest'
import { effectScope } from 'vue'
import { useSentAnswers, type Owner } from './sent-answers'

const answer = (label: string) => ({ problemId: 7, problemType: 1 as const, dt: Date.now(), result: [label] })
const stored = () => JSON.parse(localStorage.getItem('answer_problem') ?? '[]') as object[]

/** As a lesson page has them. */
const open = (owner: Owner) => effectScope().run(() => useSentAnswers(() => owner))!
const submit = (owner: Owner, label: string) =>
  open(owner).add({ ...answer(label), ...owner, state: 'sending', retry_times: 0 })

const me = { lessonId: 'a', userId: 1 }
const others = [
  { lessonId: 'b', userId: 1 },
  { lessonId: 'a', userId: 2 },
]

beforeEach(() => localStorage.clear())

it("keeps a user's newest answer to each problem, and leaves the others' alone", () => {
  localStorage.setItem('answer_problem', '{damaged')
  submit(me, 'A')
  submit(me, 'B')
  for (const other of others) submit(other, 'C')
  const { own, answerTo, remove } = open(me)
  expect(own.value).toMatchObject([{ result: ['B'] }])
  remove(answerTo('7'))
  expect([me, ...others].map(owner => open(owner).own.value.length)).toEqual([0, 1, 1])
})

it('reads what older versions stored, and keeps a refused answer only as long as the page is open', () => {
  const old = ['A', 'B'].map(label => ({ ...answer(label), ...me, retry_times: 1 }))
  localStorage.setItem('answer_problem', JSON.stringify(old))
  const sent = open(me).answerTo(7)!
  expect(sent).toMatchObject({ result: ['B'], state: 'sending' })
  expect(stored()).toHaveLength(2)
  sent.state = 'refused'
  expect([sent.result, stored()]).toEqual([['B'], []])
})
