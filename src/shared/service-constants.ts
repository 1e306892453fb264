/** The editions of the service that the client can work against, and the states of pages that watch it. */
import { EnvNameCodes } from './constants'
import { deployment } from './deployment'
import type { ServerInfo } from './records/server'

type ValueOf<T> = T[keyof T]

/** An edition: what the chosen server record is made from. */
export type ServerEntry = Required<Omit<ServerInfo, 'title'>>

const mainEdition: ServerEntry = {
  index: EnvNameCodes.LUMORA,
  domain: deployment.editionHosts[0],
  name: 'Lumora',
  enName: 'Lumo',
  logo: 'iconlm',
  wechat: 'Lumora',
  ...(deployment.usesTestServer && {
    index: 7,
    domain: deployment.testHost,
    name: 'Zephra·Lumora',
    enName: 'Zephra·LU',
  }),
  ...(deployment.variant === 'nimbo' && { index: EnvNameCodes.NIMBO, name: 'Nimbo', enName: 'NimboLumora' }),
}

const otherEditions: ServerEntry[] = [
  {
    index: 4,
    domain: deployment.editionHosts[4],
    name: 'Pellow·Lumora',
    enName: 'Pellow',
    logo: 'iconpellow',
    wechat: 'PellowLumora',
  },
  {
    index: 5,
    domain: deployment.editionHosts[5],
    name: 'Dravik·Lumora',
    enName: 'Dravik',
    logo: 'icondravik',
    wechat: 'DravikLumora',
  },
  {
    index: 6,
    domain: deployment.editionHosts[6],
    name: 'Ostrand·Lumora',
    enName: 'Ostrand',
    logo: 'iconostrand',
    wechat: 'OstrandLumora',
  },
]

/**
 * The first entry is the default edition. The add-in calls an entry's `index` its `configindex`, a deep link
 * calls it `env`.
 */
export const serverList: [ServerEntry, ...ServerEntry[]] = [
  mainEdition,
  ...otherEditions.filter(({ domain }) => domain),
]

/** The hosts of the editions and of the web site. */
export const serviceHosts: string[] = [
  ...new Set([
    ...serverList.map(({ domain }) => domain),
    ...(URL.canParse(deployment.webSite) ? [new URL(deployment.webSite).host] : []),
  ]),
]

/** Whether the page belongs to the service or to Tencent Meeting, so that it may invite to a meeting and start one. */
export function isMeetingPage(address: string): boolean {
  const url = URL.parse(address)
  const hosts: string[] = [...serviceHosts, deployment.tencentMeeting.host]
  return url?.protocol === 'https:' && hosts.includes(url.host)
}

/** The editions in the add-in's format: "0|4|5|6". */
export const serverIndexes: string = serverList.map(server => server.index).join('|')

/** The entry that a `configindex` of the add-in names, which may come as text or be missing. */
export function findServer(configindex: number | string | undefined): ServerEntry | undefined {
  return serverList.find(server => server.index === Number(configindex ?? 0))
}

/** A record stored by an older client may lack the English name. */
export function serverTitle({ name, enName }: Pick<ServerInfo, 'name' | 'enName'>, lang: string): string {
  return (lang === 'en' && enName) || name
}

/** Tabs of the help page; the values are the names of their components. */
export const HelpTab = {
  COMMONPROBLEM: 'CommonProblem',
  EXPORTLOG: 'ExportLog',
  CONTACTSERVICE: 'ContactService',
  NET: 'Net',
} as const
export type HelpTab = ValueOf<typeof HelpTab>

/** The typewriter that shows generated problems. */
export const TypeingStatus = { NOT_START: 0, TYPING: 1, DONE: 2 } as const
export type TypeingStatus = ValueOf<typeof TypeingStatus>

/** Progress of question generation from a presentation. */
export const CoursewareParseStatus = {
  UNKNOW: -1,
  INITIAL: 0,
  PREPARING: 10,
  PARSING: 20,
  POSTING: 60,
  FAILED: 80,
  ANALYSIS: 100,
  QUEUING: 110,
} as const
export type CoursewareParseStatus = ValueOf<typeof CoursewareParseStatus>

/** A question-generation task on the service. */
export const AITaskStatus = {
  NONE: -1,
  NOTSTARTED: 0,
  RUNNING: 1,
  COMPLETED: 2,
  FAILED: 3,
  CANCEL: 4,
} as const
export type AITaskStatus = ValueOf<typeof AITaskStatus>

export const AITipType = {
  NONE: -1,
  TASK_RUNNING: 1,
  SERVE_ERROR: 2,
  QUEUE_WAITING: 3,
  RESULT_EMPTY: 4,
  COMMON_ERROR: 5,
} as const
export type AITipType = ValueOf<typeof AITipType>

/** One slide while the question generator reads the deck. */
export const SlideParseStatus = { UNKNOWN: -1, PREPARING: 0, PARSING: 1, DONE: 2, FAILED: -2 } as const
export type SlideParseStatus = ValueOf<typeof SlideParseStatus>

/** The help page's network check as a whole, and each of its items. */
export const NetCheckState = { NONE: -1, CHECKING: 1, DONE: 2, PASS: 3, NO_PASS: 4 } as const
export type NetCheckState = ValueOf<typeof NetCheckState>

export const NetState = { NONE: -1, CHECKING: 1, PASS: 2, NO_PASS: 3 } as const
export type NetState = ValueOf<typeof NetState>

/** `DanmuMode` of the normal settings. */
export const DanmuStyle = { CLASSICS: 1, PURE_COLOR: 2, COLORFUL: 3, RANDOM: 4 } as const
export type DanmuStyle = ValueOf<typeof DanmuStyle>
