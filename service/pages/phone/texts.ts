import { computed, ref } from 'vue'

const zh = {
  language: 'English',
  who: '你是谁？',
  whoHint: '选一位老师或同学，用他的手机',
  search: '搜索姓名',
  teachers: '老师',
  students: '同学',
  switchPerson: '换人',
  scan: '扫一扫',
  scanHint: '对准电脑上的二维码',
  scanNothing: '没有电脑正在显示登录二维码',
  join: '加入课堂',
  joinHint: '课堂暗号',
  joinButton: '进入',
  joinedClass: '已加入班级「{name}」',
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
  expired: '二维码已过期，请在电脑上刷新后重扫',
  back: '返回',
  leave: '离开',
  inLesson: '已进入课堂',
  waiting: '等待老师开始…',
  connecting: '正在连接…',
  lessonOver: '下课啦！',
  failed: '没有成功，请重试',
}

const en: typeof zh = {
  language: '中文',
  who: 'Who are you?',
  whoHint: 'Pick a teacher or a student and use their phone',
  search: 'Search by name',
  teachers: 'Teachers',
  students: 'Students',
  switchPerson: 'Switch',
  scan: 'Scan',
  scanHint: 'Point at the QR code on the computer',
  scanNothing: 'No computer is showing a sign-in code',
  join: 'Join a lesson',
  joinHint: 'Lesson code',
  joinButton: 'Join',
  joinedClass: 'You are in the class “{name}”',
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
  expired: 'This code has expired. Refresh it on the computer and scan again.',
  back: 'Back',
  leave: 'Leave',
  inLesson: 'You are in the lesson',
  waiting: 'Waiting for the teacher…',
  connecting: 'Connecting…',
  lessonOver: 'The lesson is over!',
  failed: "That didn't work, please try again",
}

const stored = localStorage.getItem('phone-language')
export const language = ref<'zh' | 'en'>(
  stored === 'zh' || stored === 'en' ? stored : navigator.language.startsWith('zh') ? 'zh' : 'en',
)
export const texts = computed(() => (language.value === 'zh' ? zh : en))

export function switchLanguage(): void {
  language.value = language.value === 'zh' ? 'en' : 'zh'
  localStorage.setItem('phone-language', language.value)
}
