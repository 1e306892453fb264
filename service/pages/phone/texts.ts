/*
 * Holds the phone's language and the texts shared by its screens. `language` is one ref for the
 * whole page, so a change to it updates the results of all defineTexts calls at once. Panels pass
 * their own pair of Chinese and English objects to defineTexts and read the computed result.
 */
import { computed, ref } from 'vue'

/**
 * The Chinese object also sets the shape that the English one must have. `language` names the
 * other language, the one a switch leads to. {name} and {code} stay in the text for the caller to
 * fill in. `refusals` is keyed by the service's error code.
 */
const zh = {
  language: 'English',
  who: '你是谁？',
  whoHint: '选择一位老师或同学，使用其手机',
  search: '搜索姓名',
  teachers: '老师',
  students: '同学',
  switchPerson: '换人',
  scan: '扫一扫',
  scanHint: '这些二维码正显示在电脑上，点击一个即可扫码',
  scanNothing: '现在没有电脑显示二维码',
  signInCode: '登录',
  join: '加入课堂',
  joinHint: '课堂暗号',
  joinButton: '进入',
  joinedClass: '已加入班级「{name}」',
  reminder: '上课提醒',
  reminderText: '老师开始上课啦~ 快点进入课堂吧！',
  reminderButton: '去上课',
  bind: '身份绑定',
  bindHint: '完成校内身份认证后才能使用电脑端',
  bindButton: '立即认证',
  sms: '短信',
  smsText: '【Lumora】验证码 {code}，五分钟内有效。',
  confirmTitle: '在电脑上登录 Lumora',
  confirmButton: '确认登录',
  cancel: '取消',
  digitsTitle: '在电脑上输入验证码',
  done: '电脑已登录',
  expired: '二维码已失效，请扫描电脑上现在显示的二维码',
  back: '返回',
  leave: '离开',
  inLesson: '已进入课堂',
  connecting: '正在连接…',
  lessonOver: '下课啦！',
  failed: '没有成功，请重试',
  unreachable: '连接不上服务，正在重试…',
  refusals: {
    10042: '老师已经下课了',
    50004: '老师已经下课了',
    50017: '这个班级不再接受新成员',
    50019: '请先完成身份绑定',
    50021: '班级人数已满',
    50023: '没有这个暗号',
    50070: '请扫描课堂上的二维码',
  } as Record<number, string>,
}

/**
 * A key missing here is a type error, except within `refusals`: its type accepts any set of
 * numbers, so a code added in Chinese has to be added here by hand.
 */
const en: typeof zh = {
  language: '中文',
  who: 'Who are you?',
  whoHint: 'Pick a teacher or a student and use their phone',
  search: 'Search by name',
  teachers: 'Teachers',
  students: 'Students',
  switchPerson: 'Switch',
  scan: 'Scan',
  scanHint: 'These codes are on a screen now. Click one to scan it.',
  scanNothing: 'No computer is showing a QR code',
  signInCode: 'Sign in',
  join: 'Join a lesson',
  joinHint: 'Lesson code',
  joinButton: 'Join',
  joinedClass: 'You are in the class “{name}”',
  reminder: 'Lesson is on',
  reminderText: 'Join the lesson quickly!',
  reminderButton: 'Go to the lesson',
  bind: 'Verify identity',
  bindHint: 'The desktop client opens once your school identity is verified',
  bindButton: 'Verify now',
  sms: 'Messages',
  smsText: '[Lumora] Your code is {code}. It is valid for five minutes.',
  confirmTitle: 'Sign in to Lumora on the computer',
  confirmButton: 'Sign in',
  cancel: 'Cancel',
  digitsTitle: 'Type this code on the computer',
  done: 'The computer is signed in',
  expired: 'This code is no longer valid. Scan the one that the computer shows now.',
  back: 'Back',
  leave: 'Leave',
  inLesson: 'You are in the lesson',
  connecting: 'Connecting…',
  lessonOver: 'The lesson is over!',
  failed: "That didn't work, please try again",
  unreachable: "Can't reach the service. Trying again…",
  refusals: {
    10042: 'The lesson is over',
    50004: 'The lesson is over',
    50017: 'This class takes no new members',
    50019: 'Please verify your identity first',
    50021: 'This class is full',
    50023: 'There is no such code',
    50070: 'Please scan the QR code shown in class',
  },
}

/**
 * A stored choice counts only if it is exactly `zh` or `en`. Otherwise the browser decides:
 * `zh-TW` gives Chinese, `fr` gives English.
 */
const stored = localStorage.getItem('phone-language')
export const language = ref<'zh' | 'en'>(
  stored === 'zh' || stored === 'en' ? stored : navigator.language.startsWith('zh') ? 'zh' : 'en',
)

/** Texts that follow the phone's language. Each panel defines its own. */
export const defineTexts = <Texts>(chinese: Texts, english: NoInfer<Texts>) =>
  computed(() => (language.value === 'zh' ? chinese : english))

export const texts = defineTexts(zh, en)

/**
 * Stores the choice for the next visit. adoptUserLanguage sets the same ref without storing it.
 */
export function switchLanguage(): void {
  language.value = language.value === 'zh' ? 'en' : 'zh'
  localStorage.setItem('phone-language', language.value)
}
