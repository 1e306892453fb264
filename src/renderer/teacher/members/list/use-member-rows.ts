/*
 * Supplies the rows of the member list for the chosen tab, or for a search that spans both.
 * Members who have checked in arrive page by page and are merged into the store; those who haven't
 * are read as one list. Replies go to the store, to `found` or to the counters, and `rows`
 * computes from these what is on screen. Choosing a tab drops the search, resets the failure mark
 * and reads that tab's list anew.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { getCheckinPage, memberOf } from '@/renderer/features/lesson/lesson-calls'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useAttendance } from '@/renderer/features/lesson/use-attendance'
import { useLessonView } from '@/renderer/features/lesson/use-lesson-view'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { TabType } from '@/shared/constants'
import type { Absentee } from '@/shared/endpoints/members'
import type { Member } from '@/shared/records/member'
import { useStore } from '@/store'
import { computed, ref, shallowRef } from 'vue'
import { useAbsence } from '../use-absence'

const pageSize = 20

/** The member list's two tabs and its search. The rows are derived, so a late reply cannot land in the wrong tab. */
export function useMemberRows() {
  const { state, dispatch } = useStore()
  const { whileInLesson } = useLessonSession()
  const { isInteractive } = useLessonView()
  const showFailure = useFailureToast()
  const tab = ref<TabType>(TabType.CheckIn)
  const requests = ref(0)
  // The second tab also counts as loading while its list is neither there nor known to have
  // failed, so it doesn't look empty before the first reply.
  const loading = computed(
    () => requests.value > 0 || (tab.value === TabType.UnCheckIn && !state.absence && !hasFailed.value),
  )
  /** The chosen tab's list could not be read. */
  const hasFailed = ref(false)

  async function showLoadingFor<T>(request: Promise<T>): Promise<T> {
    // A counter instead of a flag, because requests can overlap: with two running, the first to
    // finish leaves 1 and `loading` stays true.
    requests.value++
    const reply = await whileInLesson(request)
    requests.value--
    return reply
  }

  // Checked in
  const totalNum = ref(0)
  // The store can know more members than the last total, for instance 43 against 40. The larger
  // number is shown.
  const checkedInCount = computed(() => Math.max(totalNum.value, state.members.length))
  let page = 0

  async function getCheckinList(wanted: number): Promise<void> {
    const reply = await showLoadingFor(getCheckinPage(wanted, pageSize, isInteractive.value))
    // A reply for a tab that has been left must not mark the other one as failed. The members
    // themselves are still merged below, as they belong to the store.
    if (tab.value === TabType.CheckIn) hasFailed.value = !reply
    if (!reply) return
    page = reply.currentPage ?? wanted
    // A missing or zero total keeps the previous one.
    totalNum.value = reply.totalNum || totalNum.value
    dispatch('mergeMembers', reply.members)
  }

  function loadNextPage(): void {
    if (tab.value !== TabType.CheckIn || found.value || loading.value) return
    // With 45 members, page 2 covers 40, so page 3 is requested; after that 60 exceeds 45 and
    // loading stops.
    if (page * pageSize < totalNum.value) void getCheckinList(page + 1)
  }

  const checkedIn = computed((): Member[] => {
    // Keys are strings because an id can be a number in one record and a string in another.
    const speakers = new Map(state.speakers.map(speaker => [String(speaker.id), speaker]))
    return state.members.map(member => {
      const speaker = speakers.get(String(member.id))
      if (!speaker) return member
      // For somebody in the meeting, the speaker's device state replaces the one in the member
      // list.
      return {
        ...member,
        audio: speaker.audio,
        video: speaker.video,
        joined: speaker.joined ?? member.joined,
      }
    })
  })

  // Not checked in
  const readAbsence = useAbsence()
  const { absentees, notCheckedInCount } = useAttendance()

  async function getUnCheckinList(): Promise<void> {
    const ok = await readAbsence()
    if (tab.value === TabType.UnCheckIn) hasFailed.value = !ok
  }

  // Search
  const found = shallowRef<Member[]>()
  // Numbers the searches. A reply counts only if its number is still the latest, so a slow earlier
  // search can't replace a newer one.
  let latestSearch = 0

  async function search(query: string): Promise<void> {
    const own = ++latestSearch
    const reply = await showLoadingFor(
      callService('GET', API.teacher.search_member, { query, meeting: isInteractive.value }),
    )
    if (own !== latestSearch) return
    if (!reply.ok) return showFailure(reply)
    found.value = (reply.data?.items ?? []).map(item => ({ ...memberOf(item), audio: false, video: false }))
  }

  function chooseTab(chosen: TabType): void {
    tab.value = chosen
    found.value = undefined
    // Makes a search that is still running outdated, or its reply would bring the results back
    // after the tab change.
    latestSearch++
    hasFailed.value = false
    void (chosen === TabType.CheckIn ? getCheckinList(1) : getUnCheckinList())
  }

  const rows = computed((): (Member | Absentee)[] => {
    const isFirstTab = tab.value === TabType.CheckIn
    // One search result serves both tabs, split by `participate`. An empty array is truthy, so a
    // search without hits shows no rows instead of the full list.
    if (found.value) return found.value.filter(({ participate }) => Boolean(participate) === isFirstTab)
    return isFirstTab ? checkedIn.value : absentees.value
  })

  return {
    tab,
    rows,
    loading,
    hasFailed,
    checkedInCount,
    notCheckedInCount,
    chooseTab,
    loadNextPage,
    getUnCheckinList,
    search,
  }
}
