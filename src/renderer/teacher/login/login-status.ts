/*
 * Maps each login status to the title key and optional icon of its overlay. The Record type makes
 * it a compile error to add a status to the union without giving it an entry here.
 */
import type { MarkupKey, PlainKey } from '@/renderer/ui/i18n'
import type { IconName } from '@/renderer/ui/icons'

export type LoginStatus = 'signing-in' | 'signed-in' | 'failed' | 'expired' | 'no-code' | 'refreshing'

const spinner = 'icon32-jiazai'
const refresh = 'iconshuaxin'

/** The status overlays of the QR code. */
export const loginStatusInfo: Record<LoginStatus, { title: MarkupKey | PlainKey; icon?: IconName }> = {
  'signing-in': { title: 'index.logining', icon: spinner },
  'signed-in': { title: 'index.loginsuc' },
  failed: { title: 'index.loginerr', icon: refresh },
  expired: { title: 'index.logingtimeout', icon: refresh },
  'no-code': { title: 'index.loginqrerr', icon: refresh },
  refreshing: { title: 'index.loginqrupdating', icon: spinner },
}
