/** Every command to PowerPoint on macOS: the add-in's macros and a few actions on its windows. */
import { teaches } from '@/shared/constants'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { AddinLink, lumo } from '../lumo'
import {
  execString,
  ifRunning,
  macroCall,
  osascript,
  tellPowerPoint,
  textLiteral,
  type Parameter,
} from './apple-script'
import { addinFile, addinFolder, resources, scriptFolder } from './places'
import { reportRefusal, toWindows } from './to-windows'

/** They change the problem of the current slide, and name its blanks and answers by position. */
// prettier-ignore
const problemMacros = new Set([
  'AddOption', 'SetScore', 'SetAnswer', 'SetRemark', 'SetHalfScore', 'SetPollingCount', 'SetPollingAnonymous',
  'AddBlank', 'SetBlankScore', 'SetBlankAnswer', 'DeleteBlankAnswer', 'SetCaseSensitive', 'SetFuzzyMatch',
  'SetOrderInsensitive', 'SetProblem', 'SwitchProblemType', 'SetVoiceAllowed',
])

/**
 * The macros that start PowerPoint if it is not running. `activate` also brings it to the front. All others do nothing
 * then.
 */
// prettier-ignore
const startingMacros = new Set([
  ...problemMacros, 'ShowPresAsync', 'UpdateSlide', 'TryShowPresentation', 'NavToSlide', 'CheckBlackPage',
  'InsertMOOC', 'DeleteMOOC', 'InsertWebVideo', 'InsertProb', 'EditProblem',
  'UploadCollection_Slides', 'UploadCollection_Slide', 'UploadPaper_Slides', 'UploadPaper_Slide', 'Upload_ClearCache',
])
const activatingMacros = new Set(['NextView', 'PreviousView', 'EndShow'])

/** Their answers are about a presentation, so they are given up once none is open. */
const showMacros = new Set(['ShowPresAsync', 'CheckDeletedSlides', 'CheckSlideChange', 'GetCurrPresSlides'])

/**
 * What the lesson depends on: the state that the add-in keeps, and questions whose answers bring the show to the class.
 * PowerPoint refuses macros while it is busy, for instance with a dialog, so these are repeated until it has taken them
 * or a newer call of the same macro replaces them.
 */
const neededMacros = new Set([
  ...['HelloEXE', 'UpdateUser', 'UpdateLesson', 'UpdateLang', 'SwitchConfigIndex'],
  ...showMacros,
])
const longestPause = 15_000
/** At this failure in a row the teacher is told. */
const toldFailure = 5

function macroScript(name: string, parameters?: readonly Parameter[], presentation?: string): string {
  const macro = macroCall(name, parameters)
  const call = presentation
    ? `if full name of active presentation is ${textLiteral(presentation)} then\n${macro}\nend if`
    : macro
  if (activatingMacros.has(name)) return tellPowerPoint('activate', call)
  return startingMacros.has(name) ? tellPowerPoint(call) : ifRunning(tellPowerPoint(call))
}

/** Resolves to the reason of a failure, which it logs. */
const attempt = (name: string, script: string): Promise<string | undefined> =>
  execString(script).then(
    () => undefined,
    ({ message }: Error) => {
      console.error(`[${name}] exception:%s`, message)
      if (message.includes('(-1743)')) reportRefusal('automation')
      return message
    },
  )

/** Without a presentation PowerPoint takes no macros. One that does not answer is taken to have some. */
const hasPresentation = (): Promise<boolean> =>
  execString(ifRunning(tellPowerPoint('count of presentations'))).then(
    count => count !== '0',
    () => true,
  )

function isTeaching(): boolean {
  const { lesson, role } = lumo.store.state
  return Boolean(lesson) && teaches(role)
}

async function untilTaken(
  name: string,
  script: () => string,
  isWanted: () => boolean,
): Promise<string | undefined> {
  let failure = await attempt(name, script())
  for (let failures = 1; failure !== undefined && isWanted(); failures++) {
    const isOpen = await hasPresentation()
    if (!isOpen && showMacros.has(name)) break
    if (isOpen && isTeaching() && failures === toldFailure && !failure.includes('(-1743)'))
      toWindows({ op: 'powerpointbusy' })
    await sleep(Math.min(500 * 2 ** failures, longestPause))
    // PowerPoint may have ended, and must not start again.
    if (isWanted()) failure = await attempt(name, ifRunning(script()))
  }
  return failure
}

const start = (name: string, script: string): void => void attempt(name, script)

interface Call {
  failure: Promise<string | undefined>
  /** What it sets in a problem, such as the second answer of the first blank. */
  target: string | undefined
  /** The next call sets the same thing. */
  isOutdated: boolean
}

/** The last call of each queue. */
const calls = new Map<string, Call>()
/** Each macro has a queue of its own, but the changes of a problem share one. */
const queueOf = (macro: string): string => (problemMacros.has(macro) ? 'problem' : macro)

const targetOf = (name: string, parameters: unknown): string | undefined =>
  problemMacros.has(name) && name.startsWith('Set') && Array.isArray(parameters)
    ? [name, ...parameters.slice(0, -1)].join(' ')
    : undefined

/**
 * Runs a macro as `powerPointScript.macro` does. Resolves to the reason if PowerPoint has not taken it. Parameters that
 * can change until then are given as a function.
 */
export function runMacro(
  name: string,
  parameters?: readonly Parameter[] | (() => readonly Parameter[]),
  presentation?: string,
): Promise<string | undefined> {
  const build = (values?: readonly Parameter[]) => macroScript(name, values, presentation)
  const fixed = typeof parameters === 'function' ? undefined : build(parameters)
  const script = () => (typeof parameters === 'function' ? build(parameters()) : fixed!)
  const queue = queueOf(name)
  const last = calls.get(queue)
  const target = targetOf(name, parameters)
  if (last && target) last.isOutdated = last.target === target
  const isNewest = () => calls.get(queue) === call
  // An add-in that comes back says hello, and is told everything anew.
  const isWanted = () => isNewest() && lumo.addin === AddinLink.LINKED
  async function run(): Promise<string | undefined> {
    await last?.failure
    if (call.isOutdated) return undefined
    return neededMacros.has(name) ? untilTaken(name, script, isWanted) : attempt(name, script())
  }
  const call: Call = { failure: run(), target, isOutdated: false }
  calls.set(queue, call)
  return call.failure
}

export const powerPointScript = {
  /**
   * Runs a macro, after earlier calls of the same one: scripts that run side by side end in any order, and an older
   * text would replace a newer one. Pass an empty list for a macro that takes parameters but gets none.
   *
   * Texts and points of a problem come with every key, faster than PowerPoint runs macros, so what is out of date is
   * skipped.
   *
   * With a `presentation`, nothing happens while another one is active.
   */
  macro: (...call: Parameters<typeof runMacro>): void => void runMacro(...call),

  /** The heartbeat. Resolves to false if PowerPoint is not running. */
  async xintiao(): Promise<boolean> {
    const call = tellPowerPoint(macroCall('Xintiao', [String(Date.now())]))
    const isRunning = `if application "Microsoft PowerPoint" is running then\n${call}\nreturn "Running"\nelse`
    return (await execString(`${isRunning}\nreturn "Not running"\nend if`)) !== 'Not running'
  },

  activatePowerPoint: () => start('activate', tellPowerPoint('activate')),

  resizePowerpoint(left: number, top: number, right: number, bottom: number): void {
    const edges = [left, top, right, bottom].map(Math.round).join(', ')
    start('resize', ifRunning(tellPowerPoint(`set the bounds of the active window to {${edges}}`)))
  },

  /** PowerPoint rounds `bounds` to its own idea of the screen, so each side is set again. */
  setPowerpointBounds(left: number, top: number, width: number, height: number): void {
    const [x, y, w, h] = [left, top, width, height].map(Math.round)
    const lines = [
      `set the bounds of the active window to {${x}, ${y}, ${x! + w!}, ${y! + h!}}`,
      `set left position of the active window to ${x}`,
      `set top of the active window to ${y}`,
      `set width of the active window to ${w}`,
      `set height of the active window to ${h}`,
    ]
    start('bounds', ifRunning(tellPowerPoint(...lines)))
  },

  /** Its full name, which begins with its folder. Empty if there is none. */
  getActivePresentation: (): Promise<string> =>
    execString(ifRunning(tellPowerPoint('full name of active presentation'))).catch(() => ''),

  /** The full names of all that are open. Empty if PowerPoint does not say. */
  async getPresentations(): Promise<string[]> {
    const read = tellPowerPoint('set openNames to full name of every presentation')
    const result = "set AppleScript's text item delimiters to linefeed\nreturn (openNames as text)"
    const names = await execString(ifRunning(`${read}\n${result}`)).catch(() => '')
    return names ? names.split('\n') : []
  },

  hasSlideShow: (): Promise<boolean> =>
    execString(ifRunning(tellPowerPoint('count of slide show windows'))).then(
      count => Number(count) > 0,
      () => false,
    ),

  savePresentation: () => start('save', tellPowerPoint('save active presentation')),

  /** Undefined if PowerPoint has no window. */
  async getActivePowerPoint(): Promise<{ collapsed: boolean; visible: boolean; name: string } | undefined> {
    const read = tellPowerPoint(
      'set isCollapsed to collapsed of the active window',
      'set isVisible to visible of the active window',
      'set windowName to name of the active window',
    )
    // Outside of `tell`, because PowerPoint can't turn a boolean into text.
    const result =
      'return (isCollapsed as text) & linefeed & (isVisible as text) & linefeed & (windowName as text)'
    const answer = await execString(`try\n${ifRunning(`${read}\n${result}`)}\nend try`).catch(() => '')
    const [collapsed, visible, ...rest] = answer.split('\n')
    return visible === undefined
      ? undefined
      : { collapsed: collapsed === 'true', visible: visible === 'true', name: rest.join('\n') }
  },

  /** The major version, a point and the rest; "-1" if PowerPoint is missing. */
  getPowerPointVersion: (): Promise<string> =>
    // With the name in place of the id, macOS would ask the teacher where a missing PowerPoint is.
    execString('version of application id "com.microsoft.Powerpoint"').catch(() => '-1'),

  /** Copies the add-in's files into place. The Finder may write there without asking the user. */
  async overrideInstall(): Promise<void> {
    await copyWithFinder(join(resources(), 'Lumora.ppam'), addinFolder())
    await copyWithFinder(join(resources(), 'lumora.scpt'), scriptFolder())
  },

  /** Tells the user about a failure itself. */
  uninstall(): void {
    const file = `(${posixFile(addinFile())} as text)`
    const failure =
      'display alert "LumoraPowerPoint插件卸载提示" message "LumoraPowerPoint插件卸载失败" as critical buttons {"我知道了"}'
    const script = [
      'try',
      tellPowerPoint(
        `set lumoraAddin to register add in ${file}`,
        'set auto load of lumoraAddin to false',
        'set loaded of lumoraAddin to false',
        'set registered of lumoraAddin to false',
      ),
      'on error',
      failure,
      'return',
      'end try',
      `tell application "Finder" to delete ${posixFile(addinFile())}`,
    ]
    start('uninstall', script.join('\n'))
  },

  /** Rejects if the script reports a failure. */
  installAddin: (): Promise<string> => osascript(join(resources(), 'install.applescript')),
}

const posixFile = (path: string) => `(POSIX file ${textLiteral(path)})`

const copyWithFinder = (file: string, folder: string): Promise<string> =>
  execString(
    `tell application "Finder" to duplicate ${posixFile(file)} to ${posixFile(folder)} with replacing`,
  )
