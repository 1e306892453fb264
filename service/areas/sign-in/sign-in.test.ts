/*
 * Drives each way of signing in from the client's side, with control calls standing in for the
 * phone. The held calls are started without await, then the control call moves the code on, and
 * only then is the reply awaited. Success is judged by asking the service who the caller is, not
 * just by the reply.
 */
import { describe, expect, it } from 'vitest'
import { control, guest, signedIn, useService, whoAmI } from '../../test-service'

useService()

describe('signing in', () => {
  it('holds the call until the phone has confirmed, then gives cookie and bearer', async () => {
    const desktop = guest()
    const { token, qrImage } = (
      await desktop.get<{ token: string; qrImage: string }>('/api/v3/user/login/pre-info')
    ).data
    expect((await fetch(qrImage)).headers.get('content-type')).toBe('image/png')

    // Not awaited here, since it does not settle until the confirmation below.
    const poll = desktop.post('/api/v3/user/login', { token })
    await control('scan', { token, person: '林晓燕' })
    // The third argument of setTimeout is passed to resolve, so the race yields 'waits' if the
    // call is still open after 100 ms. A scan alone must not end it.
    const early = await Promise.race([poll, new Promise(resolve => setTimeout(resolve, 100, 'waits'))])
    expect(early).toBe('waits')
    await control('confirm', { token })
    expect(await poll).toMatchObject({ code: 0 })
    expect(await whoAmI(desktop)).toBe('林晓燕')
    expect(desktop.bearer).not.toBe('')
    // A confirmed code works once: another client with the same token is refused.
    expect(await guest().post('/api/v3/user/login', { token })).toMatchObject({ code: 50001 })
  })

  it('tells a wrong four-digit code from an expired one', async () => {
    const desktop = guest()
    const { token } = (await desktop.get<{ token: string }>('/api/v3/user/login/pre-info')).data
    const poll = desktop.post<{ token: string }>('/api/v3/user/login/wait-for-scan', { token })
    const { digits } = (await control('scan', { token, person: '林晓燕' })) as unknown as { digits: string }
    // The digits go with the token from this reply, not with the one in the QR code.
    const digitsToken = (await poll).data.token
    const submit = (code: string) =>
      desktop.post('/api/v3/user/login/login-with-code', { token: digitsToken, code })

    // Picks a guess that is sure to be wrong, even if the real digits happen to be 0000.
    expect((await submit(digits === '0000' ? '1111' : '0000')).status).toBe(403)
    expect(await submit(digits)).toMatchObject({ status: 200, code: 0 })
    expect(await whoAmI(desktop)).toBe('林晓燕')
    // The right digits are spent by now, which gives 400, where a wrong guess gave 403. The wrong
    // guess before did not use them up.
    expect((await submit(digits)).status).toBe(400)
  })

  it('ends a held call when the code expires', async () => {
    const { token } = (await guest().get<{ token: string }>('/api/v3/user/login/pre-info')).data
    const poll = guest().post('/api/v3/user/login', { token })
    // Expiring the code settles the open call with an error, so the client is not left waiting.
    await control('expire', { token })
    expect(await poll).toMatchObject({ code: 50001 })
  })

  const solve = async () => {
    const { data } = await guest('captcha.lumora.example').post<{ ticket: string; randstr: string }>(
      '/solved',
    )
    // The CAPTCHA host names the value randstr, while the sign-in calls expect it as rand.
    return { ticket: data.ticket, rand: data.randstr }
  }
  const phone = { phoneNumber: '13800000001' }
  const password = { password: 'lumora2026' }
  const accounts = [
    { name: 'phone and password', body: { type: 1, ...phone, ...password }, status: 200 },
    { name: 'e-mail and password', body: { type: 2, email: 'lin@yunling.test', ...password }, status: 200 },
    { name: 'a wrong password', body: { type: 1, ...phone, password: 'guessed' }, status: 401 },
  ]
  for (const { name, body, status } of accounts) {
    it(`answers ${name} with status ${status}`, async () => {
      const caller = guest()
      // Solved anew for each account, so that a refusal can only come from the account or
      // password.
      const reply = await caller.post('/api/v3/user/login/app', { ...body, ...(await solve()) })
      expect(reply.status).toBe(status)
      expect(await whoAmI(caller)).toBe(status === 200 ? '林晓燕' : undefined)
    })
  }

  it('wants a fresh CAPTCHA for every password', async () => {
    const solved = await solve()
    const signIn = () => guest().post('/api/v3/user/login/app', { type: 1, ...phone, ...password, ...solved })
    // Both calls send the same solved CAPTCHA. The array evaluates them in order, so the first
    // succeeds and the second is refused although the password is right.
    expect([(await signIn()).code, (await signIn()).code]).toEqual([0, 50005])
  })

  it('sends a code by SMS, not twice in a minute, and takes only that one', async () => {
    // Each sending has its own CAPTCHA, so the second refusal is due to the time limit alone.
    const send = async () => guest().post('/api/v3/user/code/send', { ...phone, ...(await solve()) })
    expect(await send()).toMatchObject({ code: 0 })
    expect(await send()).toMatchObject({ code: 50025, data: { resultCode: 1 } })
    const { code } = (await control(`sms?phone=${phone.phoneNumber}`)) as unknown as { code: string }
    const signIn = (typed: string) =>
      guest().post('/api/v3/user/login/app', { type: 3, ...phone, code: typed })
    // A wrong code leaves the real one valid, as the next line shows.
    expect(await signIn('abcdef')).toMatchObject({ code: 50046 })
    expect(await signIn(code)).toMatchObject({ code: 0 })
  })

  it('signs out the cookie and the bearers that came from it', async () => {
    const lin = await signedIn('林晓燕')
    // Copied before the logout, so that the old values can be tried afterwards from another
    // client.
    const { cookie, bearer } = lin
    await lin.post('/api/v3/user/logout')
    const thief = Object.assign(guest(), { cookie, bearer })
    expect(await thief.get('/api/v3/user/basic-info')).toMatchObject({ code: 50000 })
  })
})
