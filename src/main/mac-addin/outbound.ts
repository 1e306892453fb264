/** Turns what the pages send to the add-in into macros of PowerPoint on macOS. */
import type { ToAddin, ToMacAddin } from '@/shared/addin-messages'
import { lumo } from '../lumo'
import { convertStringToUnicode } from '../script-text'
import { escapedProblem, escapedUser } from './escaped-json'
import { helloEXE } from './hello'
import { AddinImageUploader } from './image-uploader'
import { joinShow } from './inbound'
import { install } from './install'
import { setLibsUploader } from './libs-upload'
import { isLinked } from './link'
import { clearLocalFiles } from './local-files'
import { documentsFolder } from './places'
import { powerPointScript } from './power-point-script'
import { shownPresentation } from './slides'
import { askForUpload, failUpload } from './upload-failure'

const { macro } = powerPointScript

/** What a form calls a number. Throws for anything else, so that no macro runs with it. */
function number(value: unknown): number {
  // A blank string stays a string and is refused below, because `Number(' ')` would be 0. So '2.5'
  // gives 2.5, while '', null and 'abc' throw.
  const result = typeof value === 'string' && value.trim() ? Number(value) : value
  if (typeof result !== 'number' || !Number.isFinite(result)) throw new TypeError('not a number')
  return result
}

/**
 * Nothing is converted: the string 'false' would count as true, so it throws.
 */
function flag(value: unknown): boolean {
  if (typeof value !== 'boolean') throw new TypeError('neither true nor false')
  return value
}

/**
 * Null and undefined become an empty string, but 0 stays '0'.
 */
const text = (value: unknown): string => String(value ?? '')

/**
 * Each handler takes just the message of its own `op`. The entries are optional, and `act` ignores
 * an `op` without one.
 */
type Actions<Message extends { op: string }> = {
  [Op in Message['op']]?: (message: Extract<Message, { op: Op }>) => void
}

/** These need no link. */
const local: Actions<ToMacAddin> = {
  uptoken({ data }) {
    lumo.store.dispatch('setAddin', { token: data })
    console.log('课上七牛上传初始化')
  },
  uptoken2({ uploadConfig }) {
    setLibsUploader(new AddinImageUploader(uploadConfig))
    console.log('课件试卷七牛上传初始化')
  },
  install: () => void install(),
  uninstall: () => powerPointScript.uninstall(),
  // With a link the commands take their place.
  uploadcollection: failUpload,
  uploadpaper: failUpload,
}

/**
 * Waits for 500 ms without a further call, so that a burst of changes runs one macro with the last
 * user. Without a user the macro gets no parameters.
 */
const updateUser = (() => {
  let timer: NodeJS.Timeout | undefined
  return (user: string | undefined) => {
    clearTimeout(timer)
    timer = setTimeout(() => macro('UpdateUser', user ? [escapedUser(user)] : []), 500)
  }
})()

/**
 * Only the two fields that are used, so that one handler fits the message types of both `commands`
 * and `sharedCommands`.
 */
type SwitchServer = Pick<ToAddin<'switchconfigindex'>, 'configindex' | 'indexesstr'>
const switchServer = ({ configindex, indexesstr }: SwitchServer) =>
  macro('SwitchConfigIndex', [number(configindex), text(indexesstr)])

/**
 * Used only while linked. The arguments are checked before `macro` is called, so a bad number or
 * flag leaves PowerPoint untouched.
 */
const commands: Actions<ToMacAddin> = {
  hello: helloEXE,
  updateuser: ({ user }) => updateUser(user),
  switchconfigindex: switchServer,
  clearlocalfiles: ({ type }) => void clearLocalFiles(type),

  tryfullscreen: ({ path }) => macro('TryFullScreen', [text(path)]),
  checkblackpage: () => macro('CheckBlackPage'),
  // Does nothing if no presentation is shown.
  startcheckslidechange: () => shownPresentation()?.checkSlides(),
  returnactivate: () => powerPointScript.activatePowerPoint(),

  addbullet: () => macro('AddOption'),
  // An empty, missing or zero score sends nothing: '' becomes 0 by `score || 0`, and '0' by
  // `number`. A score of '5' is sent as 5, and 'abc' throws.
  setscore({ score }) {
    if (number(score || 0)) macro('SetScore', [number(score)])
  },
  sethalfscore: ({ score }) => macro('SetHalfScore', [number(score)]),
  setanswer({ answer }) {
    macro('SetAnswer', [text(answer)])
    // Started by time alone: nothing here waits for the macro's result.
    setTimeout(() => powerPointScript.savePresentation(), 100)
  },
  setremark: ({ hasRemark, remark }) => macro('SetRemark', [flag(hasRemark), convertStringToUnicode(remark)]),
  setpollingcount: ({ count }) => macro('SetPollingCount', [number(count)]),
  setpollinganonymous: ({ anonymous }) => macro('SetPollingAnonymous', [flag(anonymous)]),
  addblank: () => macro('AddBlank'),
  setblankscore: ({ blankNum, score }) => macro('SetBlankScore', [number(blankNum), number(score)]),
  setblankanswer: ({ blankNum, answerNum, answer }) =>
    macro('SetBlankAnswer', [number(blankNum), number(answerNum), convertStringToUnicode(answer)]),
  deleteblankanswer: ({ blankNum, answerNum }) =>
    macro('DeleteBlankAnswer', [number(blankNum), number(answerNum)]),
  setcasesensitive: ({ blankNum, caseSensitive }) =>
    macro('SetCaseSensitive', [number(blankNum), flag(caseSensitive)]),
  setfuzzymatch: ({ blankNum, fuzzyMatch }) => macro('SetFuzzyMatch', [number(blankNum), flag(fuzzyMatch)]),
  setorderinsensitive: ({ orderInsensitive }) => macro('SetOrderInsensitive', [flag(orderInsensitive)]),
  setproblem: ({ problem }) => macro('SetProblem', [escapedProblem(problem)]),
  switchproblemtype: ({ type }) => macro('SwitchProblemType', [text(type)]),
  setvoiceallowed: ({ voiceAllowed }) => macro('SetVoiceAllowed', [flag(voiceAllowed)]),

  insertmooc: ({ id, type, title }) => macro('InsertMOOC', [text(id), number(type), text(title)]),
  deletemooc: ({ id }) => macro('DeleteMOOC', [text(id)]),
  insetwebvideo: ({ videoTag, videoUrl }) => macro('InsertWebVideo', [text(videoTag), text(videoUrl)]),
  insertprob: ({ opid, problem, from }) => macro('InsertProb', [number(opid), text(problem), number(from)]),
  editproblem: ({ slideid }) => macro('EditProblem', [number(slideid)]),

  uploadcollection: ({ path }) => uploadSlides('UploadCollection_Slides', path),
  uploadpaper: ({ path }) => uploadSlides('UploadPaper_Slides', path),
}

/**
 * `name` is the macro to run, with the export folder as its first parameter and the presentation
 * as its second. The table above may refer to this constant because it is read only when a message
 * arrives.
 */
const uploadSlides = (name: string, path: string) =>
  void askForUpload(name, [documentsFolder(), convertStringToUnicode(path)])

/**
 * Without a lesson the macro gets no parameters, which is how `lessonfinished` uses it.
 */
const updateLesson = (lesson?: string) => macro('UpdateLesson', lesson ? [lesson] : [])

/** What the pages that Windows shares send. All else is for Windows only. */
const sharedCommands: Actions<ToAddin> = {
  updatelesson({ lesson }) {
    updateLesson(lesson)
    void joinShow()
  },
  tryshowpresentation: ({ lessonId }) => macro('TryShowPresentation', [text(lessonId)]),
  next: () => macro('NextView'),
  prev: () => macro('PreviousView'),
  navtoslide: ({ to }) => macro('NavToSlide', [number(to)]),
  endshow: () => macro('EndShow'),
  switchconfigindex: switchServer,
  // A change of other settings comes without `lang` and sends nothing.
  settingschange({ lang }) {
    if (lang) macro('UpdateLang', [lang])
  },
}

function act<Message extends { op: string }>(actions: Actions<Message>, message: Message): void {
  // An own key is required, since an `op` such as 'toString' would otherwise find a method
  // inherited from Object. The cast is needed because TypeScript can't tie the looked-up handler
  // to this message's type.
  if (!Object.hasOwn(actions, message.op)) return
  ;(actions[message.op as Message['op']] as unknown as (message: Message) => void)(message)
}

/**
 * Listens to the store's mutations, so a page reaches PowerPoint by committing one of two types.
 * To be called once: a second subscription would run every macro twice.
 */
export function macAddinMsgForwarder(): void {
  lumo.store.subscribe(({ type, payload }) => {
    if (!payload || (type !== 'sendMacAddinMsg' && type !== 'sendAddinMsg')) return
    try {
      // The later spread wins: with a link 'uploadpaper' starts an upload, without one it reaches
      // `failUpload`, while 'uptoken' works in both cases. `lessonfinished` is passed on without
      // asking for the link, unlike the other shared messages.
      if (type === 'sendMacAddinMsg') act(isLinked() ? { ...local, ...commands } : local, payload)
      else if (payload.op === 'lessonfinished') updateLesson()
      else if (isLinked()) act(sharedCommands, payload)
    } catch (error) {
      // What `number` and `flag` throw ends here, so a malformed message is dropped alone and the
      // error doesn't reach whoever committed it.
      console.error('[mutation setMacAddinMsg] exception:%s', (error as Error).message)
    }
  })
}
