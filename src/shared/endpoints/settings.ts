import type { Id } from '../records/id'
import type { UserConfig } from '../records/settings'

export interface Endpoints {
  /** The keys of `UserConfig`, in groups or at the top; `flattenUserConfig` reads both. */
  'GET /api/v3/user/config': { request: { type?: 'meeting' }; reply: Record<string, unknown> }
  'POST /api/v3/user/update-config': { request: UserConfig & { lessonId?: Id } }
  'GET /api/v3/user/language-config': { reply: { language?: string } | null }
  'POST /api/v3/user/update-language': { request: { language: 'en' | 'zh-cn' } }
}
