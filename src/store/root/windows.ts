import type { Display, StartupTimes } from '@/shared/records/system'
import { setters } from '../setters'

/** A navigation request for a page. */
export type RouteRequest = string | { path: string; query?: Record<string, string | number> } | PageRequest

/** A page by its route's name, so that an id in it can't lead anywhere else. */
export interface PageRequest {
  name: string
  params?: Record<string, string | number>
  query?: Record<string, string | number>
}

export interface WindowsState {
  platform: 'win32' | 'darwin' | null
  isWin7: boolean
  /** Native handles of the main window and the settings window, for the presentation add-in. */
  handle: number | null
  settingHandle: number | null
  displays: Display[]
  /** The display with the main window. */
  mainDisplayId: number | null
  reportLog: StartupTimes | null
  /** The lesson page shows it as a toast whenever it changes to a text. */
  message: string
  /** The lesson page navigates there whenever it changes to a value. */
  routerInfo: RouteRequest | null
  /** Last key of a presenter remote or keyboard, or a gesture's name; the page in front clears it. */
  keyCode: number | string | null
}

export const windowsState = (): WindowsState => ({
  platform: null,
  isWin7: false,
  handle: null,
  settingHandle: null,
  displays: [],
  mainDisplayId: null,
  reportLog: null,
  message: '',
  routerInfo: null,
  keyCode: null,
})

export const windowsMutations = setters<WindowsState>()({
  setPlatform: 'platform',
  setIsWin7: 'isWin7',
  setHandle: 'handle',
  setSettingHandle: 'settingHandle',
  setDisplays: 'displays',
  setMainDisplayId: 'mainDisplayId',
  setReportLog: 'reportLog',
  setMessage: 'message',
  setRouterInfo: 'routerInfo',
  setKeyCode: 'keyCode',
})
