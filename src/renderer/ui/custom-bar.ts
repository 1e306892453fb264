import { bridge } from '@/renderer/common/bridge'
import CustomBarMac from './custom-bar-mac.vue'
import CustomBarWin from './custom-bar-win.vue'

/** The title bar of this platform. */
export const CustomBar = bridge.platform === 'darwin' ? CustomBarMac : CustomBarWin
