// @vitest-environment jsdom
import { afterEach, expect, it } from 'vitest'
import { watch } from 'vue'
import { i18n, localeOf } from '.'

const { t, tMarkup, tFamily, locale } = i18n

const english = () => expect.poll(() => locale.value, { timeout: 4000 }).toBe('en')

afterEach(() => {
  locale.value = 'zh_CN'
})

it('changes every text with the language, both ways', async () => {
  const seen: string[] = []
  const stop = watch(
    () => t('common.cancel'),
    text => seen.push(text),
    { flush: 'sync' },
  )
  locale.value = 'en'
  await english()
  locale.value = 'zh_CN'
  stop()
  expect(seen).toEqual(['Cancel', '取消'])
})

it('keeps the last of two quick changes', async () => {
  locale.value = 'en'
  locale.value = 'zh_CN'
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(t('common.cancel')).toBe('取消')
})

it('reads a language setting', () => {
  const read = ['en', 'zh_CN', '', 'cn', 'zh-cn', undefined].map(localeOf)
  expect(read).toEqual(['en', 'zh_CN', 'zh_CN', 'zh_CN', 'zh_CN', 'zh_CN'])
})

it('finds texts by a value that arrives at run time', () => {
  const cases = [
    [tFamily('code', 50000), '您访问的资源不存在或您没有权限访问。'],
    [tFamily('meeting', -1317), '麦克风设备未授权，通常在移动设备出现，可能是权限被用户拒绝了'],
    [tFamily('student', 'SHOW_PRESENTATION', ['第一章']), '新幻灯片：第一章'],
    [tFamily('student', 'RANDOM_PICK', ['李雷', '韩梅梅']), '随机点名选中：李雷韩梅梅'],
    [tFamily('student', 'SHOW_PRESENTATION'), '新幻灯片：'],
    [tFamily('code', 50001), ''],
    [tFamily('code', 'constructor'), ''],
  ]
  for (const [text, expected] of cases) expect(text).toBe(expected)
})

it('puts values in as they are, whatever characters they hold', () => {
  expect(t('meeting.whospeak', { name: '{name} $& a@b.c | 王' })).toBe('{name} $& a@b.c | 王在发言')
})

it('lets no tag into a markup text', () => {
  const text = tMarkup('index.curuserteaching', { userName: '<img src=x onerror=alert(1)>' })
  const page = new DOMParser().parseFromString(text, 'text/html')
  expect(page.querySelector('img')).toBeNull()
  expect(page.querySelector('span')?.textContent).toBe('<img src=x onerror=alert(1)>')
})
