// @vitest-environment jsdom
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { joinStore } from '@/store/page'
import { afterEach, expect, it } from 'vitest'
import { createApp, watch } from 'vue'
import { i18n, installI18n, localeOf, type MarkupKey, type PlainKey } from '.'
import './en' // so that no test waits for it to be compiled

/**
 * None of these functions uses `this`, so they work detached. The language behind them is shared
 * by all tests here.
 */
const { t, tMarkup, tFamily, locale } = i18n

/**
 * Setting the locale only starts the switch. Until the English dictionary has been imported,
 * `locale` still reads as the old language, so tests have to wait for it.
 */
const english = () => expect.poll(() => locale.value).toBe('en')

afterEach(() => {
  // Takes effect at once, since Chinese is loaded from the start. It also makes an English import
  // that is still under way end without showing anything.
  locale.value = 'zh_CN'
})

it('changes every text with the language, both ways', async () => {
  const seen: string[] = []
  // With the default flush, the watcher would run later and `stop()` would come before the switch
  // back to Chinese was recorded.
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
  // If English is still loading, the second assignment changes `wanted`, and the first switch
  // gives up when its import ends. The wait below gives a late import time to do damage, were that
  // check missing.
  locale.value = 'en'
  locale.value = 'zh_CN'
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(t('common.cancel')).toBe('取消')
})

it('follows the language that another window sets, unless told to keep its own', async () => {
  // Both pages share one master: the first backs this window's store, the second plays the other
  // window.
  const master = createMasterStore()
  await connectStore(inMemoryPage(master, 1).bridge)
  const settingsWindow = await joinStore(inMemoryPage(master, 2).bridge)

  const page = createApp({})
  await installI18n(page, { follow: false })
  settingsWindow.dispatch('setNormalSet', { lang: 'en' })
  // Waits until the setting has reached this window. Otherwise the next check would pass merely
  // because the change had not arrived yet.
  await expect.poll(() => useStore().state.normalSet.lang).toBe('en')
  expect(t('common.cancel')).toBe('取消')

  // Installing again, now with `follow`, applies the current setting before it resolves, so the
  // next line needs no polling. The change after that arrives through the watcher and does.
  await installI18n(page)
  expect(t('common.cancel')).toBe('Cancel')
  settingsWindow.dispatch('setNormalSet', { lang: 'zh_CN' })
  await expect.poll(() => t('common.cancel')).toBe('取消')
})

it('reads a language setting', () => {
  // Only exactly 'en' selects English; an empty, unknown or missing setting falls back to Chinese.
  const read = ['en', 'zh_CN', '', 'cn', 'zh-cn', undefined].map(localeOf)
  expect(read).toEqual(['en', 'zh_CN', 'zh_CN', 'zh_CN', 'zh_CN', 'zh_CN'])
})

/**
 * Each row holds a key, its values and the expected text in both languages. A value that one
 * language has no placeholder for is ignored, like `desc` in the English `student.danmustatus2`.
 */
const filled: [PlainKey | MarkupKey, Record<string, string | number>, chinese: string, english: string][] = [
  ['common.problemscore', { score: 5 }, '5分', '5'],
  ['common.locate', { index: 3 }, '第3题', 'Question 3'],
  ['teacher.rollcall', {}, '随机点名', 'Random roll call'],
  ['teacher.checkedin', { count: 42 }, '已签到(42)', 'Signed in(42)'],
  ['teacher.closeinseconds', { count: 3 }, '3秒后关闭', 'Close after 3 seconds'],
  ['index.coursedate', { month: 5, date: 28 }, '5月28日授课', 'Lesson on 28/5'],
  ['index.scorecounttip', {}, expect.stringContaining('100%权重'), ''],
  ['student.danmustatus2', { desc: '开启' }, '老师已开启弹幕', 'Danmu is on'],
  ['student.danmuonicon', {}, '#icon32-danmukai1', '#icon32-danmukai-en'],
  ['director.QRExpires', { time: '08:05' }, '二维码有效期截至08:05', 'QR code is valid until08:05'],
  ['AI.DateTime', { month: 3, day: 7, hours: 9, minutes: '05' }, '3月7日 9:05', '3-7 9:05'],
  ['AI.ScreenshotQ&A', {}, '截图问答', 'Snap & Ask'],
  [
    'teacher.qrcoderefresh',
    { countdown: 30 },
    '动态二维码:<span class="f40 countdown">30s</span>后刷新 ',
    'Dynamic QR Code: Refreshes in <span class="f40 countdown ml4"> 30s</span>',
  ],
  [
    'AI.HowWakeUp',
    { name: '小露' },
    '接下来我会一直听您讲课哦<br>您可以说“<span class=wakeup>小露</span>”唤醒我',
    'I will listen to your lecture from now on.<br>You can say "<span class=wakeup>小露</span>" to wake me up.',
  ],
  [
    'teacher.invitation',
    {
      teacherName: '王芳',
      courseName: '物理',
      className: '3班',
      link: 'https://s.lumora.example/KX4PT',
      envName: 'Lumora',
      inviteCode: 'KX4PT',
    },
    '王芳老师邀请你来上课啦~ \n课程：物理 \n班级：3班 \n\n点击链接直接进入课堂\nhttps://s.lumora.example/KX4PT \n\n或在Lumora中输入课堂暗号加入课堂\n课堂暗号：KX4PT',
    '王芳 invites you into \nCourse: 物理 \nClass: 3班 \n\nClick on the link to join the class\nhttps://s.lumora.example/KX4PT \n\nOr enter the lesson code in Lumora to join the class\nLesson Code：KX4PT',
  ],
]

it('fills in values in both languages', async () => {
  // Plain keys go through `tMarkup` too, hence the cast. That is the same as `t` here, because no
  // value in the table holds whitespace or a character that gets escaped.
  const texts = () => filled.map(([key, values]) => tMarkup(key as MarkupKey, values))
  expect(texts()).toEqual(filled.map(([, , chinese]) => chinese))
  locale.value = 'en'
  await english()
  expect(texts()).toEqual(filled.map(([, , , english]) => english))
})

it('finds texts by a value that arrives at run time', () => {
  // An array fills `{0}` and `{1}` in order, and a placeholder without a value becomes empty.
  // 'constructor' does find something, the function every object inherits, but `read` returns only
  // strings and so gives an empty text.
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

it('gives an empty text for a key that does not exist', () => {
  // @ts-expect-error A misspelt key does not even compile.
  expect(t('common.cancle')).toBe('')
})

it('puts values in as they are, whatever characters they hold', () => {
  // Values are inserted by a replacer function, so `$&` has no special meaning, and a `{name}`
  // inside a value is not filled again.
  expect(t('meeting.whospeak', { name: '{name} $& a@b.c | 王' })).toBe('{name} $& a@b.c | 王在发言')
})

it('lets no tag into a markup text', () => {
  // `<` becomes `&#60;`, which the parser turns back into a character, not a tag. The name
  // therefore shows in full as the text of the span.
  const text = tMarkup('index.curuserteaching', { userName: '<img src=x onerror=alert(1)>' })
  const page = new DOMParser().parseFromString(text, 'text/html')
  expect(page.querySelector('img')).toBeNull()
  expect(page.querySelector('span')?.textContent).toBe('<img src=x onerror=alert(1)>')
})
