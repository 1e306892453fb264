import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { deployment } from '../../src/shared/deployment'
import { Caller } from '../../service/caller'
import { startClient, type ClientUnderTest } from '../support/client'

let client: ClientUnderTest
let page: Page
/** What a person does to the service from behind, on the main server and on another one. */
let service: Caller
let otherServer: Caller

beforeAll(async () => {
  client = await startClient()
  page = client.page
  service = new Caller(client.service.address)
  otherServer = new Caller(client.service.address, deployment.editionHosts[4])
})
afterAll(() => client.stop())

const run = (code: string) => page.evaluate(code)
const whoIsSignedIn = () => run('request.get(API.user_info).then(reply => reply?.data?.name ?? null)')
const settings = (changes: object) => run(`bridge.send('index-update-normalset', ${JSON.stringify(changes)})`)

/** The token of the code on screen. */
const codeToken = async () => {
  const picture = page.locator('.qr img')
  return /([^/]+)\.png/.exec((await picture.getAttribute('src'))!)![1]!
}

async function pickServer(name: RegExp): Promise<void> {
  await page.locator('.servers .chosen').click()
  await page.locator('.servers .row', { hasText: name }).click()
}

async function signedIn(name: string): Promise<void> {
  await page.waitForFunction(() => !location.hash.startsWith('#/login'))
  expect(await whoIsSignedIn()).toBe(name)
}

/** Every journey starts on a fresh sign-in page, in Chinese, with nobody signed in. */
beforeEach(async () => {
  if (page.url().includes('#/login')) await run(`location.hash = '#/nonsupport'`)
  else await run('request.post(API.logout).catch(() => {})')
  await settings({ lang: 'zh_CN', shareddesktop: false })
  await run(`location.hash = '#/login'`)
  await page.locator('.login-page').waitFor()
})

it('a new computer: choose language and server, scan the code, confirm on the phone', async () => {
  await page.getByRole('combobox').click()
  await page.getByRole('option', { name: 'English' }).click()
  await page.locator('label', { hasText: 'Dravik' }).click()
  await page.locator('label', { hasText: 'Lumo' }).click()
  await page.getByRole('button', { name: 'OK' }).click()
  await service.post('/_control/confirm', { token: await codeToken(), person: '林晓燕' })
  await signedIn('林晓燕')
  await page.getByRole('button', { name: 'Start Lesson', exact: true }).waitFor()
  const language = 'request.get(API.index.language_config).then(reply => reply.data.language)'
  await expect.poll(() => run(language)).toBe('en')
})

describe('on a chosen server', () => {
  beforeEach(async () => {
    const choosing = page.getByText('请先选择服务器')
    await choosing.or(page.locator('.qr img')).waitFor()
    if (await choosing.isVisible()) await page.getByRole('button', { name: '确定' }).click()
    else await pickServer(/^Lumo(ra)?$/)
  })

  const accounts = [
    { tab: '手机登录', account: '13800000002', name: '陈志远', captcha: 'hosted' },
    { tab: '邮箱登录', account: 'emma@yunling.test', name: 'Emma Clarke', captcha: 'fails' },
    { tab: '手机登录', account: '13800000001', name: '林晓燕', captcha: 'unreachable' },
  ]
  it.each(accounts)('$tab as $name, the CAPTCHA $captcha', async ({ tab, account, name, captcha }) => {
    if (captcha === 'unreachable') await service.post('/_control/fail', { path: '/captcha/', status: 503 })
    await page.getByRole('button', { name: '账密登录' }).click()
    await page.getByRole('tab', { name: tab }).click()
    const button = page.getByRole('button', { name: '登录', exact: true })
    await page.locator('.field input').first().fill(account)
    await page.getByPlaceholder('输入密码').fill('wrong-password')
    await button.click()
    const outside = page.frameLocator('iframe')
    if (captcha !== 'unreachable') {
      await outside.getByRole('button', { name: '关闭' }).click()
      await button.click()
      await outside
        .getByRole('button', { name: captcha === 'fails' ? '模拟加载失败' : '我不是机器人' })
        .click()
    }
    if (captcha !== 'hosted') {
      await outside.getByRole('button', { name: '点击完成验证' }).waitFor()
      // Not from the service's page: it changes nothing.
      await run(`postMessage({ from: 'hcaptcha', op: 'verify', data: 'forged' }, '*')`)
      await outside.getByRole('button', { name: '点击完成验证' }).click()
    }
    await page.getByText('账号密码不匹配').waitFor()

    // The keyboard is where it was before the CAPTCHA: on the button.
    await page.keyboard.press('Shift+Tab')
    await page.keyboard.press('Shift+Tab')
    await page.keyboard.type('lumora2026')
    await page.keyboard.press('Enter')
    await outside.getByRole('button', { name: '我不是机器人' }).click()
    await signedIn(name)
  })

  it('by a code that is sent to the phone', async () => {
    await page.getByRole('button', { name: '账密登录' }).click()
    await page.getByRole('tab', { name: '短信登录' }).click()
    await page.getByPlaceholder('输入手机号').fill('13800000004')
    await page.getByRole('button', { name: '获取验证码' }).click()
    await page.frameLocator('iframe').getByRole('button', { name: '我不是机器人' }).click()
    await page.getByText(/^\d\ds$/).waitFor()
    const sms = await service.get('/_control/sms?phone=13800000004')
    const code = String(sms.code)
    const field = page.getByPlaceholder('输入验证码')
    await field.fill(code === '000000' ? '111111' : '000000')
    await page.keyboard.press('Enter')
    await page.getByText('验证码错误').waitFor()
    await field.fill(code)
    await page.keyboard.press('Enter')
    await signedIn('周启航')
  })

  it('on a shared computer with the four digits from the phone, and with no others', async () => {
    await settings({ shareddesktop: true })
    await page.locator('.digit').first().waitFor()
    const scan = { token: await codeToken(), person: '林晓燕' }
    const { digits } = await service.post('/_control/scan', scan)
    await page.locator('.digit:enabled').first().waitFor()

    await service.post('/_control/fail', { path: '/api/v3/user/login/login-with-code', code: 50046 })
    await page.keyboard.type('12x34')
    await page.getByText('抱歉，验证码输入有误，请核实后重新输入').waitFor()
    expect(await whoIsSignedIn()).toBe(null)

    await page.locator('.keypad-switch').click()
    for (const digit of digits as string) await page.locator('.key', { hasText: digit }).click()
    await signedIn('林晓燕')
  })

  it('codes that expire are replaced six times, and then on request', async () => {
    for (let shown = 1; shown < 7; shown++) {
      const token = await codeToken()
      await service.post('/_control/expire', { token })
      await page.locator(`.qr img:not([src*="${token}"])`).waitFor()
    }
    await service.post('/_control/expire', { token: await codeToken() })
    await page.getByText('二维码已过期').click()
    await page.getByText('二维码已过期').waitFor({ state: 'hidden' })
    await service.post('/_control/confirm', { token: await codeToken(), person: '林晓燕' })
    await signedIn('林晓燕')
  })

  it('a code of the server that was left signs nobody in', async () => {
    const left = await codeToken()
    await pickServer(/Pellow/)
    await page.locator(`.qr img:not([src*="${left}"])`).waitFor()
    await service.post('/_control/confirm', { token: left, person: '林晓燕' })
    expect(await whoIsSignedIn()).toBe(null)
    await otherServer.post('/_control/confirm', { token: await codeToken(), person: '陈志远' })
    await signedIn('陈志远')
  })

  it('a change of server at home ends the sign-in on the old one', async () => {
    await service.post('/_control/confirm', { token: await codeToken(), person: '林晓燕' })
    await signedIn('林晓燕')
    await pickServer(/Pellow/)
    await page.getByRole('button', { name: /确认|Confirm/ }).click()
    await page.locator('.login-page .servers .title', { hasText: 'Pellow' }).waitFor()
    const code = await codeToken()
    await pickServer(/^Lumo(ra)?$/)
    await page.locator(`.qr img:not([src*="${code}"])`).waitFor()
    expect(await whoIsSignedIn()).toBe(null)
  })

  it('a link to a lesson chooses the server that the lesson is on', async () => {
    await client.startAgain('lumora://join?env=4&code=AB12C')
    await page.locator('.servers .title', { hasText: 'Pellow' }).waitFor()
  })

  it('says when the network is gone, and shows a code when it is back', async () => {
    await run(`location.hash = '#/nonsupport'`)
    await page.context().setOffline(true)
    await run(`location.hash = '#/login'`)
    await page.getByText('网络连接异常').waitFor()
    await page.getByText('获取二维码异常').waitFor()
    await page.context().setOffline(false)
    await page.getByText('网络连接异常').waitFor({ state: 'hidden' })
    await service.post('/_control/confirm', { token: await codeToken(), person: '林晓燕' })
    await signedIn('林晓燕')
  })
})
