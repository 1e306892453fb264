/*
 * Cuts the shown speakers into pages for the grid. The page size follows the share: 9 cells, or 8
 * while somebody else's screen takes one, so 17 speakers need 2 or 3 pages. Both buttons go
 * through `showPage`, which ignores pages out of range and blanks the cells briefly.
 */
import { useTimers } from '@/renderer/common/use-timers'
import { useStore } from '@/store'
import { computed, ref, watch } from 'vue'
import { useShownSpeakers } from './use-shown-speakers'

export function useGridPages() {
  const { state } = useStore()
  const { after } = useTimers()
  const speakers = useShownSpeakers()
  const page = ref(1)
  /** The cells are empty for a moment after a page change. */
  const loading = ref(false)
  let cancelLoading = () => {}

  const showsShare = computed(() => state.meeting.otherscreen && !state.localSharing)
  const pageSize = computed(() => (showsShare.value ? 8 : 9))
  const totalCount = computed(() => speakers.value.length)
  const totalPage = computed(() => Math.max(1, Math.ceil(totalCount.value / pageSize.value)))
  const members = computed(() =>
    speakers.value.slice((page.value - 1) * pageSize.value, page.value * pageSize.value),
  )

  // Speakers leaving can remove the current page; without this, `members` would be an empty slice.
  watch(totalPage, last => (page.value = Math.min(page.value, last)))

  function showPage(wanted: number): void {
    if (wanted < 1 || wanted > totalPage.value) return
    page.value = wanted
    loading.value = true
    // A quick second click restarts the 500 ms, or the first timer would end the loading early.
    cancelLoading()
    cancelLoading = after(500, () => (loading.value = false))
  }

  return {
    members,
    page,
    totalCount,
    totalPage,
    loading,
    showsShare,
    handlePrev: () => showPage(page.value - 1),
    handleNext: () => showPage(page.value + 1),
  }
}
