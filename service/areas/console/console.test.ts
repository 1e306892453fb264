/*
 * Checks over real calls that the console can make requests fail on demand, show the journal and
 * reset the service. Faults are set up through control, then observed as a guest or a signed-in
 * person would meet them.
 */
import { describe, expect, it } from 'vitest'
import { control, guest, signedIn, useService } from '../../test-service'

useService()

describe('the console', () => {
  it('lets calls fail as asked, as often as asked', async () => {
    const path = '/api/v3/user/login/pre-info'
    // Two faults wait on the same path and are used up in the order they were added, so the third
    // call succeeds.
    await control('fail', { path, times: 1, status: 504 })
    await control('fail', { path, times: 1, code: 50046 })
    const replies = [await guest().get(path), await guest().get(path), await guest().get(path)]
    expect(replies.map(({ status, code }) => [status, code])).toEqual([
      [504, 504],
      [200, 50046],
      [200, 0],
    ])
    // Without times the fault applies once.
    await control('fail', { path, drop: true })
    await expect(guest().get(path)).rejects.toThrow()
    // Every third call fails, twice in all: calls 3 and 6, while call 7 is normal.
    await control('fail', { path, times: 2, every: 3, code: 50046 })
    const codes = []
    for (let n = 0; n < 7; n++) codes.push((await guest().get(path)).code)
    expect(codes).toEqual([0, 0, 50046, 0, 0, 50046, 0])
  })

  it('keeps what was said, newest last, and forgets everything at a reset', async () => {
    const lin = await signedIn('林晓燕')
    await lin.post('/api/v3/user/update-config', { DanmukuConfig: { DanmuMode: 3 } })
    const log = (await control('log')) as unknown as { path: string; body: unknown }[]
    // Skips journal entries that have no path.
    const sent = Object.values(log).findLast(entry => entry.path)
    expect(sent).toMatchObject({
      path: '/api/v3/user/update-config',
      body: { DanmukuConfig: { DanmuMode: 3 } },
    })
    // SpeedRatio was never sent, so the update must merge into the existing settings, not replace
    // them.
    expect((await lin.get('/api/v3/user/config')).data).toMatchObject({
      DanmukuConfig: { DanmuMode: 3, SpeedRatio: 0.095 },
    })
    await control('reset', {})
    expect(await lin.get('/api/v3/user/config')).toMatchObject({ code: 50000 })
  })
})
