/*
 * Builds a menu's entries from the state of the current slide's problem. The commands for the
 * problem come first, the plain ones follow in a fixed order, and each code is then joined with
 * its label and icon.
 */
import type { SlideProblem } from '@/shared/records/problem'

const menuEntries = {
  sendproblem: { label: 'teacher.menusendproblem', icon: 'iconfasongx2' },
  problemdetail: { label: 'teacher.menuanswer', icon: 'iconxitixiangqingx' },
  delay: { label: 'teacher.menudelay', icon: 'iconyanshix-copy' },
  endanswer: { label: 'teacher.menuendproblem', icon: 'iconjieshux-copy' },
  qr: { label: 'teacher.menuqrcode', icon: 'iconerweimax' },
  thumb: { label: 'teacher.menuthumbnail', icon: 'iconsuolvetux' },
  quiz: { label: 'teacher.menuquiz', icon: 'iconshijuanx' },
  danmu: { label: 'teacher.menuopendanmu', icon: 'icondanmukaiqix' },
  danmulist: { label: 'teacher.menushowdanmu', icon: 'icondanmux' },
  tougao: { label: 'teacher.menucontributions', icon: 'icontougaox' },
  rollcall: { label: 'teacher.munerandom', icon: 'iconsuijidianmingx' },
  end: { label: 'teacher.menuendlesson', icon: 'icontuichux' },
} as const

export type MenuCode = keyof typeof menuEntries

/**
 * Replaces the label and icon of the danmu entry while danmuStatus is true; its code stays the
 * same.
 */
const danmuOff = { label: 'teacher.menuclosedanmu', icon: 'icondanmuguanbix' } as const
/**
 * buildEntries marks every code not listed here as a problem command.
 */
const plainCodes: MenuCode[] = ['qr', 'thumb', 'quiz', 'danmu', 'danmulist', 'tougao', 'rollcall', 'end']

interface Situation {
  /** The current slide's. */
  problem?: SlideProblem
  isSent: boolean
  danmuStatus: boolean
}

/**
 * The order of the checks matters: an unsent problem can only be sent, and a finished one offers a
 * delay even without a limit.
 */
function problemCodes({ problem, isSent }: Situation): MenuCode[] {
  if (!problem) return []
  if (!isSent) return ['sendproblem']
  if (problem.isFinished) return ['problemdetail', 'delay']
  return problem.isLimit ? ['problemdetail', 'delay', 'endanswer'] : ['problemdetail', 'endanswer']
}

export const buildEntries = (situation: Situation) =>
  [...problemCodes(situation), ...plainCodes].map(code => ({
    code,
    isProblem: !plainCodes.includes(code),
    ...(code === 'danmu' && situation.danmuStatus ? danmuOff : menuEntries[code]),
  }))
