/**
 * The teacher's settings are stored by the service and mirrored in the store's `normalSet`. This keeps the
 * two in sync and notifies the presentation add-in.
 */
import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import { untilAnswered } from '@/renderer/common/until-answered'
import { localeOf, useI18n, type Locale } from '@/renderer/ui/i18n'
import type { ToAddin } from '@/shared/addin-messages'
import { AddinStatusMap, RollcallModel, RollcallRange } from '@/shared/constants'
import type { NormalSet, UserConfig } from '@/shared/records/settings'
import type { User } from '@/shared/records/user'
import { serverList as editions, serverTitle as titleOf } from '@/shared/service-constants'
import { useStore } from '@/store'
import { computed, getCurrentScope } from 'vue'

export function useUserSettings() {
  const { state, dispatch } = useStore()
  const i18n = useI18n()
  const page = getCurrentScope()

  /** Repeats a call also in a lesson that has begun meanwhile, but not after a sign-out. */
  const whileSignedIn = <Data>(call: () => Promise<CallResult<Data>>) =>
    untilAnswered(() => (page?.active || state.user ? call() : new Promise<never>(() => {})))

  /** The editions of the service, each with its title in the window's language. */
  const serverList = computed(() =>
    editions.map(server => ({ ...server, title: titleOf(server, i18n.locale.value) })),
  )
  /** The chosen edition's title. */
  const serverTitle = computed(() => titleOf(state.serverInfo, i18n.locale.value))

  /** The signed-in user. Rejects with a `CallFailure`, for example when nobody is signed in. */
  async function fetchRemoteUserInfo(): Promise<User> {
    const reply = await callService('GET', API.user_info)
    if (reply.ok) return reply.data
    console.error('fetchRemoteUserInfo:', reply.message)
    throw reply
  }

  function setAppLan({ lang, shareddesktop }: { lang: string; shareddesktop: boolean }): void {
    const locale = localeOf(lang)
    dispatch('setNormalSet', { lang: locale, shareddesktop })
    // The store updates asynchronously; apply the choice in this window immediately.
    i18n.locale.value = locale
  }

  const currentSettings = () => {
    const { normalSet, rollcallModel, rollcallRange } = state
    return { ...normalSet, rollcallModel, rollcallRange }
  }

  /** Loads the teacher's settings, after an outage too. Keeps local values if refused, and changes since `before`. */
  async function getRemoteSetting(before: ReturnType<typeof currentSettings>): Promise<void> {
    const reply = await whileSignedIn(() => callService('GET', API.index.user_config, { type: 'meeting' }))
    if (!reply.ok) return console.error('getRemoteSetting:', reply.message)
    const config = flattenUserConfig(reply.data)
    const settings = Object.entries(normalSetOf(config)) as [keyof NormalSet, unknown][]
    const current = settings.filter(([key]) => state.normalSet[key] === before[key])
    const changes: Partial<NormalSet> = Object.fromEntries(current)
    dispatch('setNormalSet', changes)
    // It may have been linked before this teacher signed in.
    const { SlideNavInterval = 2500, SlideWForExport } = { ...state.normalSet, ...changes }
    sendAddinHandle({ SlideNavInterval, SlideWForExport })
    // The current values may be another teacher's, so a missing one becomes the default.
    if (state.rollcallModel === before.rollcallModel)
      dispatch('setRollcallModel', config.random_type || RollcallModel.NORMAL)
    if (state.rollcallRange === before.rollcallRange)
      dispatch('setRollcallRange', config.rollCallRangeState ?? RollcallRange.SIGNIN)
  }

  /** The language that the service keeps for the teacher; undefined if signed out. */
  async function getLanguage(): Promise<Locale | undefined> {
    const reply = await whileSignedIn(() => callService('GET', API.index.language_config))
    if (reply.ok || reply.reason === 'refused') return localeOf(reply.data?.language)
    console.error('getLanguage:', reply.message)
    return undefined
  }

  /** After a failure the language stays marked as changed, for the next sign-in. */
  async function postLanguage(lang: string): Promise<void> {
    const language = lang === 'en' ? 'en' : 'zh-cn'
    const reply = await callService('POST', API.index.update_language, { language })
    if (reply.ok) dispatch('setNormalSet', { langHasChange: 0 })
    else console.error('update_language:', reply.message)
  }

  /** Saves the language on the service, now or at the next sign-in. */
  async function setLanguage(lang: string): Promise<void> {
    dispatch('setNormalSet', { langHasChange: 1 })
    if (state.user) await postLanguage(lang)
  }

  /**
   * Loads the teacher's language and settings; `changeLan` skips the language. Changes made meanwhile win.
   * Stops at the first error and never rejects.
   */
  async function getSettingDataInit({ changeLan = 0 }: { changeLan?: 0 | 1 } = {}): Promise<void> {
    try {
      const before = currentSettings()
      const found = changeLan ? before.lang : await getLanguage()
      if (found === undefined) return
      const lang = state.normalSet.lang === before.lang ? found : state.normalSet.lang
      const shareddesktop = state.normalSet.shareddesktop || state.featureFlags.prepackaged
      setAppLan({ lang, shareddesktop })
      sendAddinHandle({ lang })
      await getRemoteSetting(before)
    } catch (error) {
      console.error('getSettingDataInit:', error)
    }
  }

  /** After a sign-in: saves a language picked before it, then loads the settings. */
  async function langChangeHandle(): Promise<void> {
    const { langHasChange, lang, shareddesktop } = state.normalSet
    // On a shared computer somebody else may have picked it.
    const isShared = shareddesktop || state.featureFlags.prepackaged
    if (isShared) dispatch('setNormalSet', { langHasChange: 0 })
    if (isShared || !langHasChange) return getSettingDataInit()
    await postLanguage(lang)
    return getSettingDataInit({ changeLan: 1 })
  }

  /** Notifies the add-in, if connected, of changed settings. */
  function sendAddinHandle(changes: Record<string, unknown>): void {
    if (state.addinStatus !== AddinStatusMap.NO) dispatch('sendAddinMsg', settingsChangeOf(changes))
  }

  return {
    serverList,
    serverTitle,
    fetchRemoteUserInfo,
    setAppLan,
    getLanguage,
    setLanguage,
    getSettingDataInit,
    langChangeHandle,
    sendAddinHandle,
  }
}

type FlatConfig = Omit<UserConfig, 'LectureSlidesConfig' | 'DanmukuConfig'> &
  UserConfig['LectureSlidesConfig'] &
  UserConfig['DanmukuConfig']

/** Flattens groups and single keys. A group's key wins, as does the correctly spelt danmu group. */
export function flattenUserConfig(config: Record<string, unknown>): FlatConfig {
  const { DanmakuConfig, ...entries } = config
  if (DanmakuConfig && !entries.DanmukuConfig) entries.DanmukuConfig = DanmakuConfig
  const isGroup = (value: unknown): value is object => typeof value === 'object' && value !== null
  const single = Object.entries(entries).filter(([, value]) => !isGroup(value))
  return Object.assign(Object.fromEntries(single), ...Object.values(entries).filter(isGroup))
}

/** Maps the record to `normalSet`. Missing settings are cleared: the old value may be another teacher's. */
export function normalSetOf(config: FlatConfig): Partial<NormalSet> {
  return {
    autoAudio: Boolean(config.joinWithAudio),
    silence: Boolean(config.defaultMute),
    noCamera: Boolean(config.defaultNoCamera),
    SlideWForExport: Number(config.SlideWForExport) === 1280 ? 1280 : 640,
    DanmuMode: config.DanmuMode ?? 1,
    SpeedRatio: config.SpeedRatio,
    ShowAnim: config.ShowAnim,
    problem_show_answer: config.problem_show_answer,
    show_user_profile: config.show_user_profile,
    SlideNavInterval: config.SlideNavInterval,
    show_presentation: config.show_presentation,
    show_emoji: config.show_emoji,
  }
}

const addinLanguages: Record<string, string> = { zh_CN: 'zh-CN', en: 'en-US' }

/** The add-in's message about changed settings: each under its name in lower case. */
export function settingsChangeOf({ lang, ...changes }: Record<string, unknown>): ToAddin<'settingschange'> {
  const fields = Object.entries(changes).map(([key, value]) => [key.toLowerCase(), value])
  const addinLanguage = addinLanguages[String(lang)]
  return {
    op: 'settingschange',
    ...(addinLanguage && { lang: addinLanguage }),
    ...Object.fromEntries(fields),
  }
}
