/*
 * Checks the search for exercises over HTTP. The expected totals count the lists in `problems.ts`,
 * so a change there can change them here.
 */
import type { ExercisePage } from '@/shared/endpoints/exercise-library'
import { expect, it } from 'vitest'
import { signedIn, useService } from '../../test-service'

useService()
const base = '/c27/online_courseware/problem_library'

it('finds exercises by folder, text, type and level, a page at a time', async () => {
  const teacher = await signedIn('林晓燕')
  const find = async (query: string) => {
    const path = `${base}/all_problems_list?library_id=501&page=1&size=20&${query}`
    return (await teacher.get<ExercisePage>(path)).data
  }
  expect(await find('')).toMatchObject({ total_count: 40, total_pages: 2, problems_list: { length: 20 } })
  // Folder 0 means the four exercises outside the folders, not a search without a folder.
  expect(await find('folder_id=0')).toMatchObject({ total_count: 4 })
  const found = (await find('problem_type=1,4&difficulty=3')).problems_list
  expect(new Set(found.map(({ content }) => content.ProblemType))).toEqual(new Set([1, 4]))
  expect(found.every(({ content }) => content.difficulty === 3)).toBe(true)
  // An option of a vote holds this word too, so a total of 2 shows that options are not searched.
  expect(await find(`content=${encodeURIComponent('单摆')}`)).toMatchObject({ total_count: 2 })
  expect(await teacher.get(`${base}/root_problems_list?library_id=9&page=1&size=20`)).toMatchObject({
    success: false,
  })
})
