import type { LiveLayout } from '@/shared/records/live'
import type { LiveConfig } from '@/store/modules/live'
import { cloneFnJSON } from '@vueuse/core'
import { Dexie, type EntityTable } from 'dexie'

/** A downloaded picture. */
interface WatermarkRow {
  id: number
  /** The picture's address. */
  key: string
  imageBlob: Uint8Array
  updateTime: number
}

/** What a user last set up in one layout. */
export interface LiveSetting {
  id: number
  uid: string
  layoutName: string
  layout?: LiveLayout
  deviceConfig?: LiveConfig
  updateTime: number
}

export class LiveDatabase extends Dexie {
  declare watermark: EntityTable<WatermarkRow, 'id'>
  declare liveSetting: EntityTable<LiveSetting, 'id'>

  constructor() {
    // The cache serves live queries only, and would copy every picture that is written.
    super('LiveDatabase', { cache: 'disabled' })
    this.version(1).stores({
      watermark: '++id, key, updateTime',
      liveSetting: '++id, uid, layoutName, [uid+layoutName], layout, deviceConfig, updateTime',
    })
  }
}

/** The window's one instance. It opens on first use; if that fails, every operation rejects. */
export const liveDB = new LiveDatabase()

/** A `catch` handler: a live goes on without its database. */
export function logDatabaseError(error: unknown): undefined {
  console.error('LiveDatabase:', error)
}

const findSetting = (uid: string, layoutName: string) =>
  liveDB.liveSetting.where('[uid+layoutName]').equals([uid, layoutName]).first()

/** None of these rejects. */
export const liveSettingTable = {
  getLiveSetting: (uid: string, layoutName: string): Promise<LiveSetting | undefined> =>
    findSetting(uid, layoutName).catch(logDatabaseError),

  listLiveSettings: async (uid: string): Promise<LiveSetting[]> =>
    (await liveDB.liveSetting.where('uid').equals(uid).toArray().catch(logDatabaseError)) ?? [],

  /** Merges the record into its row and returns the row's id, or -1. Reactive records are fine. */
  async saveLiveSetting(record: Omit<LiveSetting, 'id' | 'updateTime'>): Promise<number> {
    const changes = { ...cloneFnJSON(record), updateTime: Date.now() }
    // One transaction, because the layout and the devices are often saved at the same moment.
    const saving = liveDB.transaction('rw', liveDB.liveSetting, async () =>
      liveDB.liveSetting.put({ ...(await findSetting(record.uid, record.layoutName)), ...changes }),
    )
    return (await saving.catch(logDatabaseError)) ?? -1
  },
}
