/*
 * Turns clicks on the classroom tools into store changes, page openings and messages to other
 * windows. The member list and the roll call exclude each other: opening one clears the other's
 * flag and then goes back to the main page. The board and the free exercises first drop a document
 * that is still wanted, so that it cannot take their place later.
 */
import { bridge } from '@/renderer/common/bridge'
import { indexIpc } from '@/renderer/common/index-ipc'
import { useTimers } from '@/renderer/common/use-timers'
import { useOpenPage } from '@/renderer/features/lesson/use-open-page'
import { useStore } from '@/store'
import { dropWanted } from '../common/projector'
import { useSaveConfig } from '../common/save-config'
import { useMainPage } from './use-main-page'

const slideSettings = { id: 3, exclude: 'live' }

/** Opens the classroom's tools and panels. */
export function useClassroomActions() {
  const { state, dispatch } = useStore()
  const saveConfig = useSaveConfig()
  const openPage = useOpenPage()
  const { after } = useTimers()
  const { backToMainPage, uncoverSlides } = useMainPage()

  function handleVisibleMembers(): void {
    if (state.visibleRollcall) dispatch('setVisibleRollcall', false)
    dispatch('setVisibleMembers', true)
    backToMainPage()
  }

  function handleRollcall(): void {
    if (state.visibleMembers) dispatch('setVisibleMembers', false)
    dispatch('setVisibleRollcall', true)
    backToMainPage()
  }

  /** A document that is still opening would close it while the teacher writes. */
  function handleOpenBoard(type = ''): void {
    dropWanted()
    openPage({ name: 'tboard', query: { type } })
  }

  function handleFreeExercises(): void {
    uncoverSlides()
    dropWanted()
    dispatch('setFreeExercise', {})
  }

  function handleEmojiSwitch(): void {
    // Only 0 counts as off: 0 becomes 1, while 1, or a value that is not set, becomes 0.
    const setting = { show_emoji: state.normalSet.show_emoji === 0 ? 1 : 0 } as const
    // The store changes at once, and the same object is then saved without waiting, so the switch
    // reacts before the saving is done.
    dispatch('setNormalSet', setting)
    void saveConfig(setting)
  }

  return {
    handleVisibleMembers,
    handleRollcall,
    handleOpenPost: () => openPage({ name: 'contributions' }),
    handleOpenBoard,
    handleFreeExercises,
    handleEmojiSwitch,
    /** Waits for the menu to close, so that it is not in the picture. */
    handleScreenshot: () => void after(20, () => bridge.send('enable-screenshot')),
    handleInvite: () => void requestAnimationFrame(() => dispatch('setVisibleQR', true)),
    handleOpenSetting: () =>
      void requestAnimationFrame(() => indexIpc.openSetting({ router: 'regular-set', query: slideSettings })),
  }
}
