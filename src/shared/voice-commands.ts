/** The voice commands: phrases, and what the service calls a spoken wish. */

/** What voice commands and the speech recognition tell the lesson. */
export const SpeechCommandKey = {
  WAKE_UP: 'WakeUp',
  WAKE_UP2: 'WakeUp2',
  END_WAKE_UP: 'EndWakeUp',
  THINKING: 'Thinking',
  END_THINKING: 'EndThinking',
  START: 'Start',
  STOP: 'Stop',
  CONTINUE: 'Continue',
  CLOSE: 'Close',
  NEXT: 'Next',
  PREV: 'Prev',
  ENABLE_ROLL_CALL: 'EnableRollCall',
  ENABLE_ROLL_CALL2: 'EnableRollCall2',
  OPEN_ROLL_CALL: 'OpenRollCall',
  OPEN_RANDOM_ROLL_CALL: 'OpenRollCall2',
  OPEN_ROLL_CALL3: 'OpenRollCall3',
  OPEN_ROLL_CALL4: 'OpenRollCall4',
  CLOSE_ROLL_CALL: 'CloseRollCall',
  CLOSE_RANDOM_ROLL_CALL: 'CloseRandomRollCall',
  OPEN_DANMAKU: 'OpenDanmaku',
  OPEN_DANMAKU2: 'OpenDanmaku2',
  OPEN_DANMAKU3: 'OpenDanmaku3',
  OPEN_DANMAKU4: 'OpenDanmaku4',
  CLOSE_DANMAKU: 'CloseDanmaku',
  CLOSE_DANMAKU2: 'CloseDanmaku2',
} as const
/**
 * Shares its name with the object above, as types and values live in separate namespaces. It is
 * the union of the object's values, not of its property names: 'OpenRollCall2' belongs to it,
 * 'OPEN_RANDOM_ROLL_CALL' does not.
 */
export type SpeechCommandKey = (typeof SpeechCommandKey)[keyof typeof SpeechCommandKey]

/**
 * One phrase in one reading. A second reading takes an entry of its own: 1300 and 1301 are both
 * 打开弹幕, once as "dan mu" and once as "tan mu".
 */
export interface VoiceCommand {
  /**
   * Unique and ascending in the table, but with gaps (1105 is followed by 1200), so it can't serve
   * as an index.
   */
  id: number
  /**
   * Differs in every entry, even between two readings of one phrase. A variant of a command that
   * needs no wake word must therefore be listed in `ImmediateCommandKeys` under its own key.
   */
  key: SpeechCommandKey
  /**
   * Only the two wake phrases have 'assistant'.
   */
  scene: 'assistant' | 'lesson'
  /**
   * Not unique, see 1300 and 1301. Short phrases can be part of longer ones: 开始 (2000) is
   * contained in 开始点名 (1105), so it has to stay behind it wherever a match by containment takes
   * the first hit.
   */
  value: string
  /** Without tones, in lower case, with single spaces. */
  pinyin: string
}

/** Matched in this order. 弹幕 has two readings. */
// prettier-ignore
export const voiceCommands: readonly VoiceCommand[] = [
  { id: 1000, key: 'WakeUp', scene: 'assistant', value: '你好Vesko', pinyin: 'ni hao ves ko' },
  { id: 1001, key: 'WakeUp2', scene: 'assistant', value: 'VeskoVesko', pinyin: 'ves ko ves ko' },
  { id: 1100, key: 'EnableRollCall', scene: 'lesson', value: '开启随机点名', pinyin: 'kai qi sui ji dian ming' },
  { id: 1101, key: 'EnableRollCall2', scene: 'lesson', value: '开启点名', pinyin: 'kai qi dian ming' },
  { id: 1102, key: 'OpenRollCall', scene: 'lesson', value: '打开点名', pinyin: 'da kai dian ming' },
  { id: 1103, key: 'OpenRollCall2', scene: 'lesson', value: '打开随机点名', pinyin: 'da kai sui ji dian ming' },
  { id: 1104, key: 'OpenRollCall3', scene: 'lesson', value: '开始随机点名', pinyin: 'kai shi sui ji dian ming' },
  { id: 1105, key: 'OpenRollCall4', scene: 'lesson', value: '开始点名', pinyin: 'kai shi dian ming' },
  { id: 1200, key: 'CloseRollCall', scene: 'lesson', value: '关闭点名', pinyin: 'guan bi dian ming' },
  { id: 1201, key: 'CloseRandomRollCall', scene: 'lesson', value: '关闭随机点名', pinyin: 'guan bi sui ji dian ming' },
  { id: 1300, key: 'OpenDanmaku', scene: 'lesson', value: '打开弹幕', pinyin: 'da kai dan mu' },
  { id: 1301, key: 'OpenDanmaku2', scene: 'lesson', value: '打开弹幕', pinyin: 'da kai tan mu' },
  { id: 1302, key: 'OpenDanmaku3', scene: 'lesson', value: '开启弹幕', pinyin: 'kai qi tan mu' },
  { id: 1303, key: 'OpenDanmaku4', scene: 'lesson', value: '开启弹幕', pinyin: 'kai qi dan mu' },
  { id: 1400, key: 'CloseDanmaku', scene: 'lesson', value: '关闭弹幕', pinyin: 'guan bi dan mu' },
  { id: 1401, key: 'CloseDanmaku2', scene: 'lesson', value: '关闭弹幕', pinyin: 'guan bi tan mu' },
  { id: 2000, key: 'Start', scene: 'lesson', value: '开始', pinyin: 'kai shi' },
  { id: 2001, key: 'Stop', scene: 'lesson', value: '暂停', pinyin: 'zan ting' },
  { id: 2010, key: 'Continue', scene: 'lesson', value: '继续', pinyin: 'ji xu' },
  { id: 2020, key: 'Close', scene: 'lesson', value: '关闭', pinyin: 'guan bi' },
  { id: 3001, key: 'Next', scene: 'lesson', value: '下一页', pinyin: 'xia yi ye' },
  { id: 3010, key: 'Prev', scene: 'lesson', value: '上一页', pinyin: 'shang yi ye' },
]

/** These need no wake word. The others act only for a while after one. */
// prettier-ignore
export const ImmediateCommandKeys: readonly SpeechCommandKey[] = [
  'WakeUp', 'WakeUp2', 'Start', 'Stop', 'Continue', 'Close', 'CloseRollCall', 'CloseRandomRollCall', 'Next', 'Prev',
]

/** A wish as the service names it in `title`, and its command, if it has one. */
export interface SpeechIntent {
  /**
   * Resembles the property names of `SpeechCommandKey`, but 'OTHER' is not among them.
   */
  name: string
  /**
   * The same words can lead to another key than in `voiceCommands`: 开启随机点名 is 'OpenRollCall' here
   * and 'EnableRollCall' there.
   */
  title: string
  /**
   * Empty for a wish without a command, so test it before using it as a key.
   */
  Command: SpeechCommandKey | ''
}

/**
 * Titles are distinct, so an exact lookup finds one entry at most.
 */
export const speechIntents: readonly SpeechIntent[] = [
  { name: 'OPEN_ROLL_CALL', title: '开启随机点名', Command: 'OpenRollCall' },
  { name: 'OPEN_DANMAKU', title: '打开弹幕', Command: 'OpenDanmaku' },
  { name: 'CLOSE_DANMAKU', title: '关闭弹幕', Command: 'CloseDanmaku' },
  { name: 'OTHER', title: '其他', Command: '' },
]
