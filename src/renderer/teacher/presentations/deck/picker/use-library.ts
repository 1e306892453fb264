/*
 * Loads the teacher's courseware library one level at a time and exposes it as reactive state. The
 * top level is requested on creation, and `list` with a folder requests that folder's decks. While
 * a folder is open, its decks take the place of the top level's, which stays in memory.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { LibraryDeck, LibraryFolder, LibraryLevel } from '@/shared/endpoints/courseware-library'
import { computed, ref, shallowRef } from 'vue'

/** Older exports made smaller pictures. */
export const isLowQuality = ({ version }: LibraryDeck): boolean => version < 1.3

/** The teacher's library, which has two levels. A failed request changes nothing but `hasFailed`. */
export function useLibrary() {
  const top = shallowRef<LibraryLevel>()
  const opened = shallowRef<LibraryFolder & { collections: LibraryDeck[] }>()
  const isLoading = ref(false)
  const hasFailed = ref(false)
  let requests = 0

  async function list(folder?: LibraryFolder): Promise<void> {
    const request = ++requests
    isLoading.value = true
    hasFailed.value = false
    const { data } = await callService(
      'GET',
      API.teacher.get_own_collections,
      folder ? { directory_id: folder.id } : {},
    )
    // Only the latest request may change the state. If request 1 answers after request 2 has
    // begun, 1 differs from the counter, and both the data and the flags are left to request 2.
    if (request !== requests) return
    isLoading.value = false
    if (!data) hasFailed.value = true
    else if (folder) opened.value = { ...folder, collections: data.collections ?? [] }
    else top.value = data
  }

  void list()

  return {
    isLoaded: computed(() => top.value !== undefined),
    isLoading,
    hasFailed,
    /** Undefined at the top level. */
    opened,
    folders: computed(() => (opened.value ? [] : (top.value?.directory ?? []))),
    decks: computed(() => (opened.value ?? top.value)?.collections ?? []),
    list,
  }
}
