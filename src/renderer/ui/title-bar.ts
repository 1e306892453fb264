import { bridge } from '@/renderer/common/bridge'
import { Roles } from '@/shared/constants'
import { useStore } from '@/store'
import { computed, getCurrentInstance, ref } from 'vue'
import { useRouter } from 'vue-router'
import { useI18n } from './i18n'

export interface TitleBarProps {
  title?: string
  /** In pixels. */
  height?: number
  needShadow?: boolean
  /** Close leaves the lesson instead of closing the window. */
  customClose?: boolean
  nomax?: boolean
  nomini?: boolean
}

/** A host that listens to one of these replaces the default action. */
export interface TitleBarEvents {
  close: []
  minimize: []
  /** Maximize or restore the window. */
  maximize: [fullScreen: boolean]
}

// For screen readers; the buttons show glyphs.
const labels = {
  zh_CN: { close: '关闭', minimize: '最小化', enlarge: '最大化', restore: '还原' },
  en: { close: 'Close', minimize: 'Minimize', enlarge: 'Maximize', restore: 'Restore' },
}

/** What the buttons of both platforms' title bars do. */
export function useTitleBar(
  props: TitleBarProps,
  emit: {
    (event: 'close'): void
    (event: 'minimize'): void
    (event: 'maximize', fullScreen: boolean): void
  },
  { enlarged, toggle }: { enlarged: boolean; toggle: 'toggle-full-screen' | 'toggle-maximize' },
) {
  const store = useStore()
  const router = useRouter()
  const { locale } = useI18n()
  const bar = getCurrentInstance()
  const hostListens = (listener: string) => Boolean(bar?.vnode.props?.[listener])

  /** Local state: changes made by keyboard or by the main process are not reflected. */
  const fullScreen = ref(enlarged)

  function leaveLesson(): void {
    const { role, student } = store.state
    if (role === Roles.STUDENT || role === Roles.AUDITORS || student.observerMode) {
      store.dispatch('reset')
      bridge.send('win-close', { page: 'student' })
      void router.replace('/index')
    } else {
      store.dispatch('setVisibleEndLesson', true)
    }
  }

  function handleCloseWindow(): void {
    if (hostListens('onClose')) emit('close')
    else if (props.customClose) leaveLesson()
    else bridge.send('win-close', {})
  }

  function handleMinimizeWindow(): void {
    if (hostListens('onMinimize')) emit('minimize')
    else bridge.send('win-minimize')
  }

  function handleMaximizeWindow(): void {
    fullScreen.value = !fullScreen.value
    if (hostListens('onMaximize')) emit('maximize', fullScreen.value)
    else bridge.send(toggle, fullScreen.value)
  }

  return {
    fullScreen,
    labels: computed(() => labels[locale.value]),
    handleCloseWindow,
    handleMinimizeWindow,
    handleMaximizeWindow,
  }
}
