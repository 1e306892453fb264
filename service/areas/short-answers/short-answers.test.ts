/*
 * Runs the short-answer calls against a service with a simulated class of 25. One helper creates,
 * unlocks and waits out a problem, optionally for teams, and each test then reads the answers as
 * the teacher. The first covers paging and sharing, the second team answers and their history.
 */
import { expect, it } from 'vitest'
import type { ClassroomGroup } from '@/shared/endpoints/problems'
import type { SubjectiveAnswer, TeamAnswer } from '@/shared/endpoints/short-answers'
import { control, inLesson, useService } from '../../test-service'

useService()

const path = '/api/v3/lesson/problem'

/** A short-answer problem that 25 students have answered. */
async function answered({ inTeams = false } = {}) {
  const teacher = await inLesson('陈志远', 'addin')
  const { caller, lessonid: lessonId } = teacher
  const slides = [{ cover: '', problem: { problemType: 5 } }]
  const deck = { title: 'Waves', width: 16, height: 9, version: '5.0', slides }
  const created = await caller.post<{ slides: string[] }>('/api/v3/lesson/presentation/new', deck)
  // The part of the slide entry before the colon serves as the problem's id in the calls below.
  const problemId = created.data.slides[0]!.split(':')[0]!

  const { classroomId } = (await caller.get<{ classroomId: number }>('/api/v3/lesson/basic-info')).data
  const groups = await caller.get<ClassroomGroup[]>(
    `/group/get_classroom_group_list/?classroom_id=${classroomId}`,
  )
  // Left undefined, the problem is answered by students singly; with an id it goes to the teams of
  // that group.
  const groupId = inTeams ? groups.data[0]!.id : undefined
  await control('class', { lessonId, students: 25, behaviours: ['answering'], answerWithin: 50 })
  await caller.post(`${path}/unlock`, { problemId, limit: -1, groupId })

  const read = async <Data>(what: string, query = '') =>
    (await caller.get<Data>(`${path}/${what}?problem_id=${problemId}&${query}`)).data
  const answers = async () => (await control('log')) as unknown as object
  // Counts the answer calls in the service's log: splitting at n matches gives n + 1 parts. The
  // closing quote in the pattern keeps longer paths out. Reading earlier would find only some of
  // the answers.
  await expect.poll(async () => JSON.stringify(await answers()).split(`${path}/answer"`).length - 1).toBe(25)
  return { ...teacher, problemId, read }
}

it('pages from the newest answer down, and shows a student only what was shared', async () => {
  const { caller, line, lessonid, problemId, read } = await answered()
  const page = async (last: number) =>
    (await read<{ list: SubjectiveAnswer[] }>('subj-list', `last_index=${last}&size=20`)).list.map(
      one => one.index,
    )
  // The 25 answers are numbered 0 to 24, so the first page of 20 runs from 24 down to 5.
  expect((await page(-1)).at(-1)).toBe(5)
  expect(await page(5)).toEqual([4, 3, 2, 1, 0])
  // Nothing lies below number 0, so the page after the last is empty and not an error.
  expect(await page(0)).toEqual([])

  const student = await inLesson('Emma Clarke', 'student')
  const fetchAnswer = () => student.caller.get(`${path}/subj-result?problem_id=${problemId}&index=3`)
  expect((await fetchAnswer()).code).not.toBe(0)
  // Changed before the share, since the share records whether it is anonymous when it is made.
  await caller.post('/api/v3/user/update-config', { show_user_profile: false })
  line.send({ op: 'sendsproblem', lessonid, pid: problemId, spid: 3, msgid: 1 })
  // Waiting for the broadcast also makes sure that the share exists before the student asks again.
  expect(await student.line.next('sendsproblem')).toMatchObject({ problem: { spid: 3, anon: true } })
  expect(await fetchAnswer()).toMatchObject({ code: 0, data: { user: { name: '' } } })
})

it("lists each team's newest answer, linked to its neighbours, with the others as its history", async () => {
  const { read } = await answered({ inTeams: true })
  const { resultList } = await read<{ resultList: TeamAnswer[] }>('subj-list', 'last_index=-1&size=20')
  const [first, second] = resultList.map(({ resultInfo }) => resultInfo.index)
  // The list runs from new to old, so the newest answer has the second as its next and none on the
  // other side.
  expect(await read('subj-result', `index=${first}`)).toMatchObject({
    extra: { nextIndex: second, lastIndex: null },
  })

  // A student without a team is listed with teamId 0, which is falsy and so passed over here.
  const { teamInfo, resultInfo } = resultList.find(answer => answer.teamInfo.teamId)!
  const { list } = await read<{ list: { id: string }[] }>(
    'group/subjective/list',
    `team_id=${teamInfo.teamId}`,
  )
  expect(list.length).toBeGreaterThan(1)
  // The history includes the answer that counts now, at its head.
  expect(list[0]!.id).toBe(resultInfo.resultId)
})
