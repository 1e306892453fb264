import type english from './en'
import type chinese from './zh-cn'

type Chinese = typeof chinese
type English = typeof english
type Namespace = keyof Chinese

/** Every key path that both languages know, such as `common.cancel`. */
export type TextKey = {
  [N in Namespace]: `${N}.${keyof Chinese[N] & keyof English[N] & (string | number)}`
}[Namespace]

/** Texts that hold markup. They come from `tMarkup` and are shown with `v-html`. */
export const markupKeys = [
  'meeting.webrtcnosupported',
  'meeting.rtcnosupported',
  'teacher.qrcoderefresh',
  'teacher.wpssupport',
  'teacher.downloadtip',
  'student.myprice',
  'index.firstusertips',
  'index.agreementtips',
  'index.loginerr',
  'index.logingtimeout',
  'index.loginqrerr',
  'index.curuserteaching',
  'index.afterclickweb',
  'index.TXMeetLimitTips',
  'index.GotoHelpCenter',
  'index.WhyExportLog',
  'index.ThankDesc',
  'director.Welcome',
  'director.OnlineDiscussionIntro',
  'director.SharingDefenseIntro',
  'director.CourseProductionIntro',
  'director.TipsUnlinkedClass',
  'director.Selected',
  'addin.BlankTotal',
  'addin.noproblem',
  'AI.HowWakeUp',
  'AI.SwitchMicrophonesTip',
] as const satisfies TextKey[]

export type MarkupKey = (typeof markupKeys)[number]
export type PlainKey = Exclude<TextKey, MarkupKey>

/** Namespaces whose keys are also built from a value: an edition's key, a reply code, an event's code. */
export type Family = 'common' | 'code' | 'error' | 'meeting' | 'student'
