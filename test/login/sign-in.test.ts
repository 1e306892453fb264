/*
 * Signs in by all the ways the login page offers: QR code, password, a code by SMS and the four
 * digits of a shared computer. The phone is played by `school.control`, which scans, confirms or
 * expires a code by the token that `codeToken` reads off the screen. A sign-in counts once the
 * page has left the login route and the service names the right person. Where it must fail,
 * `whoIsSignedIn` has to give null. The rest is about choosing a server, and how links, settings
 * and a lost network bear on that page.
 */
import type { Page } from 'playwright-core'
import { deployment } from '@/shared/deployment'
import { describe, expect, it as base } from '../support/fixtures'
import { goOffline } from '../support/offline'
import { School } from '../support/school'
import { confirmServer } from '../support/sign-in'

/**
 * Tests that take `loginPage` begin with the server already confirmed. The one for a new computer
 * takes `client` alone, since that choice is part of what it goes through.
 */
const it = base.extend<{ loginPage: Page }>({
  /** The login page of the main server, showing its QR code. */
  loginPage: async ({ client }, use) => {
    await confirmServer(client)
    await use(client.page)
  },
})

/**
 * Asks the service through the page's own `request`, so the answer rests on the session and not on
 * what the page displays. It is null when the reply carries no name.
 */
const whoIsSignedIn = (page: Page) =>
  page.evaluate('request.get(API.user_info).then(reply => reply?.data?.name ?? null)')

/** The token of the QR code on screen. */
async function codeToken(page: Page): Promise<string> {
  // Takes the file name without its ending: a source that ends in `/qr/ab12.png` gives `ab12`. It
  // throws if the image has no such source, so call it while a code is showing.
  return /([^/]+)\.png/.exec((await page.locator('.qr img').getAttribute('src'))!)![1]!
}

async function pickServer(page: Page, name: RegExp): Promise<void> {
  await page.locator('.servers .chosen').click()
  await page.locator('.servers .row', { hasText: name }).click()
}

async function expectSignedIn(page: Page, name: string): Promise<void> {
  // The route changes once the sign-in is through. Asking for the name earlier could still give
  // null.
  await page.waitForFunction(() => !location.hash.startsWith('#/login'))
  expect(await whoIsSignedIn(page)).toBe(name)
}

it('a new computer: choose language and server, scan the code, confirm on the phone', async ({
  client: { page },
  school,
}) => {
  await page.getByRole('combobox').click()
  await page.getByRole('option', { name: 'English' }).click()
  await page.locator('label', { hasText: 'Dravik' }).click()
  // The second click replaces the first choice. The code is then confirmed through `school`, so
  // signing in also proves that the later choice counted.
  await page.locator('label', { hasText: 'Lumo' }).click()
  await page.getByRole('button', { name: 'OK' }).click()
  await school.control('confirm', { token: await codeToken(page), person: '林晓燕' })
  await expectSignedIn(page, '林晓燕')
  await page.getByRole('button', { name: 'Start Lesson', exact: true }).waitFor()
  const language = 'request.get(API.index.language_config).then(reply => reply.data.language)'
  await expect.poll(() => page.evaluate(language)).toBe('en')
})

describe('on a chosen server', () => {
  // Three fates of the CAPTCHA: it works, it loads but reports a failure, or its address answers
  // 503. In the last two the client has to offer a button of its own instead.
  const accounts = [
    { tab: '手机登录', account: '13800000002', name: '陈志远', captcha: 'hosted' },
    { tab: '邮箱登录', account: 'emma@yunling.test', name: 'Emma Clarke', captcha: 'fails' },
    { tab: '手机登录', account: '13800000001', name: '林晓燕', captcha: 'unreachable' },
  ]
  it.for(accounts)(
    '$tab as $name, the CAPTCHA $captcha',
    async ({ tab, account, name, captcha }, { loginPage: page, school }) => {
      if (captcha === 'unreachable') await school.fail('/captcha/', { status: 503 })
      await page.getByRole('button', { name: '账密登录' }).click()
      await page.getByRole('tab', { name: tab }).click()
      const button = page.getByRole('button', { name: '登录', exact: true })
      // Typed without picking a field, so this works only if choosing the tab has put the focus on
      // the account.
      await page.keyboard.type(account)
      await page.getByPlaceholder('输入密码').fill('wrong-password')
      await button.click()
      const outside = page.frameLocator('iframe')
      if (captcha !== 'unreachable') {
        // Closing the CAPTCHA must leave the form usable: the same button has to bring it up
        // again.
        await outside.getByRole('button', { name: '关闭' }).click()
        await button.click()
        await outside
          .getByRole('button', { name: captcha === 'fails' ? '模拟加载失败' : '我不是机器人' })
          .click()
      }
      if (captcha !== 'hosted') {
        await outside.getByRole('button', { name: '点击完成验证' }).waitFor()
        // Not from the service's page: it changes nothing.
        await page.evaluate(`postMessage({ from: 'hcaptcha', op: 'verify', data: 'forged' }, '*')`)
        // The button is still there to be pressed, so the forged message didn't pass for a solved
        // CAPTCHA.
        await outside.getByRole('button', { name: '点击完成验证' }).click()
      }
      await page.getByText('账号密码不匹配').waitFor()

      // The focus is back on the button, as before the CAPTCHA.
      await page.keyboard.press('Shift+Tab')
      // Two steps back from the button lead to the password. Reaching a field by Tab selects its
      // text, so the typing replaces the wrong password instead of adding to it.
      await page.keyboard.press('Shift+Tab')
      await page.keyboard.type('lumora2026')
      await page.keyboard.press('Enter')
      // All three cases end with the CAPTCHA's own button, so a failure in the first round must
      // not keep the client from loading it in the second.
      await outside.getByRole('button', { name: '我不是机器人' }).click()
      await expectSignedIn(page, name)
    },
  )

  it('by a code that is sent to the phone', async ({ loginPage: page, school }) => {
    await page.getByRole('button', { name: '账密登录' }).click()
    await page.getByRole('tab', { name: '短信登录' }).click()
    await page.getByPlaceholder('输入手机号').fill('13800000004')
    await page.getByRole('button', { name: '获取验证码' }).click()
    await page.frameLocator('iframe').getByRole('button', { name: '我不是机器人' }).click()
    // The countdown, such as `59s`, shows that the request went through. Looking for the message
    // before that could find none.
    await page.getByText(/^\d\ds$/).waitFor()
    const sms = await school.console.get('/_control/sms?phone=13800000004')
    const code = String(sms.code)
    const field = page.getByPlaceholder('输入验证码')
    // Makes sure that the first try is wrong, even if the code that was sent happens to be 000000.
    await field.fill(code === '000000' ? '111111' : '000000')
    await page.keyboard.press('Enter')
    await page.getByText('验证码错误').waitFor()
    await field.fill(code)
    await page.keyboard.press('Enter')
    await expectSignedIn(page, '周启航')
  })

  it('on a shared computer with the four digits from the phone, and with no others', async ({
    client,
    loginPage: page,
    school,
  }) => {
    await client.send('index-update-normalset', { shareddesktop: true })
    await page.locator('.digit').first().waitFor()
    const scan = { token: await codeToken(page), person: '林晓燕' }
    const { digits } = await school.control('scan', scan)
    await page.locator('.digit:enabled').first().waitFor()

    await school.fail('/api/v3/user/login/login-with-code', { code: 50046 })
    // The letter has to be ignored: 1, 2, 3 and 4 are left for the four boxes, and the last one
    // sends them without Enter.
    await page.keyboard.type('12x34')
    await page.getByText('抱歉，验证码输入有误，请核实后重新输入').waitFor()
    expect(await whoIsSignedIn(page)).toBe(null)

    await page.locator('.keypad-switch').click()
    for (const digit of digits as string) await page.locator('.key', { hasText: digit }).click()
    await expectSignedIn(page, '林晓燕')
  })

  it('codes that expire are replaced six times, and then on request', async ({ loginPage: page, school }) => {
    // Runs for `shown` from 1 to 6, which makes six replacements. Waiting for an image without the
    // old token keeps the next round from expiring the same code twice.
    for (let shown = 1; shown < 7; shown++) {
      const token = await codeToken(page)
      await school.control('expire', { token })
      await page.locator(`.qr img:not([src*="${token}"])`).waitFor()
    }
    // The seventh code. When it expires no new one comes by itself, and the notice has to be
    // clicked.
    const last = await codeToken(page)
    await school.control('expire', { token: last })
    await page.getByText('二维码已过期').click()
    await page.locator(`.qr img:not([src*="${last}"])`).waitFor()
    await page.getByText('二维码已过期').waitFor({ state: 'hidden' })

    // The teacher comes back to the window.
    await school.control('expire', { token: await codeToken(page) })
    await page.getByText('二维码已过期').waitFor()
    // Coming back to the window counts as a request too, so the notice goes without a click.
    await page.evaluate(() => window.dispatchEvent(new Event('focus')))
    await page.getByText('二维码已过期').waitFor({ state: 'hidden' })
    await school.control('confirm', { token: await codeToken(page), person: '林晓燕' })
    await expectSignedIn(page, '林晓燕')
  })

  it('a code that has left the screen signs nobody in', async ({
    client,
    loginPage: page,
    school,
    service,
  }) => {
    /** The client hangs up, of which the service hears a moment later. */
    const isDropped = async () => (await client.requests('/api/v3/user/login')).at(-1)?.took !== undefined
    const hidden = await codeToken(page)
    await page.getByRole('button', { name: '账密登录' }).click()
    // The confirmation has to wait until the old request is closed. Sent earlier, it could still
    // be answered on that request and sign the person in.
    await expect.poll(isDropped).toBe(true)
    await school.control('confirm', { token: hidden, person: '王梓涵' })
    expect(await whoIsSignedIn(page)).toBe(null)
    await page.getByRole('button', { name: '微信扫码登录' }).click()
    await page.locator(`.qr img:not([src*="${hidden}"])`).waitFor()

    const left = await codeToken(page)
    await pickServer(page, /Pellow/)
    await page.locator(`.qr img:not([src*="${left}"])`).waitFor()
    await school.control('confirm', { token: left, person: '林晓燕' })
    expect(await whoIsSignedIn(page)).toBe(null)
    // `school` speaks for the main server, but the code on screen now belongs to the one just
    // picked. Its confirmation therefore goes to that server's own host.
    await new School(service, deployment.editionHosts[4]).control('confirm', {
      token: await codeToken(page),
      person: '陈志远',
    })
    await expectSignedIn(page, '陈志远')
  })

  it('a change of server at home ends the sign-in on the old one', async ({ loginPage: page, school }) => {
    await school.control('confirm', { token: await codeToken(page), person: '林晓燕' })
    await expectSignedIn(page, '林晓燕')
    await pickServer(page, /Pellow/)
    await page.getByRole('button', { name: /确认|Confirm/ }).click()
    await page.locator('.login-page .servers .title', { hasText: 'Pellow' }).waitFor()
    const code = await codeToken(page)
    // Anchored at both ends, so that a row fits only if its whole text is one of the two names.
    await pickServer(page, /^Lumo(ra)?$/)
    await page.locator(`.qr img:not([src*="${code}"])`).waitFor()
    expect(await whoIsSignedIn(page)).toBe(null)
  })

  it('a link to a lesson chooses the server that the lesson is on', async ({ client, loginPage: page }) => {
    await client.startAgain('lumora://join?env=4&code=AB12C')
    await page.locator('.servers .title', { hasText: 'Pellow' }).waitFor()
  })

  it('says when the network is gone, and shows a code when it is back', async ({
    client,
    loginPage: page,
    school,
  }) => {
    // Leaves the login page before the network goes, so that opening it again has to fetch a code
    // while offline.
    await client.open('/nonsupport')
    await client.button('返回').waitFor()
    const goOnline = await goOffline(page)
    await client.open('/login')
    await page.getByText('网络连接异常').waitFor()
    await page.getByText('获取二维码异常').waitFor()
    await goOnline()
    await page.getByText('网络连接异常').waitFor({ state: 'hidden' })
    await school.control('confirm', { token: await codeToken(page), person: '林晓燕' })
    await expectSignedIn(page, '林晓燕')
  })
})

it('Tab leads from the number to the password, and a code needs a number', async ({ loginPage: page }) => {
  await page.getByRole('button', { name: '账密登录' }).click()
  await page.getByPlaceholder('输入手机号').press('Tab')
  expect(await page.locator(':focus').getAttribute('type')).toBe('password')
  await page.getByRole('tab', { name: '短信登录' }).click()
  await page.getByRole('button', { name: '获取验证码' }).click()
  await page.getByText('请先输入手机号').waitFor()
})

it('keeps the server of a join link over the default server', async ({ client, loginPage: page }) => {
  const chosen = page.locator('.servers .title', { hasText: 'Pellow' })
  await client.startAgain('lumora://join?env=4&code=AB12C')
  await chosen.waitFor()
  await client.dispatch('setNormalSet', { defaultServer: 5 })
  // The default server must not take over from the link's. A poll would pass before a late change,
  // so the test waits and then looks once.
  await page.waitForTimeout(500)
  expect(await chosen.isVisible()).toBe(true)
})
