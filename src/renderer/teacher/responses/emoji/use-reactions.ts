/*
 * Keeps a short list of live reactions for the slide being shown. It is seeded from the store,
 * then updated by each `setEmoji` that the subscription sees, swept by an interval and emptied
 * when the slide changes. Once nothing is left, it clears the store's flag for visible emoji.
 */
import { useTimers } from '@/renderer/common/use-timers'
import { sameId } from '@/shared/records/id'
import type { ReceivedEmojiCount as Reaction } from '@/shared/records/responses'
import { useStore } from '@/store'
import { useIntervalFn } from '@vueuse/core'
import { onScopeDispose, ref, watch } from 'vue'

export const Status = { SHOWN: 1, BUMPED: 3 } as const

const lifetime = 5000
const maxRows = 3

/** The latest reactions to the current slide, in the order in which they first appeared. */
export function useReactions() {
  const { state, dispatch, subscribe } = useStore()
  const { after } = useTimers()
  const isCurrent = ({ slideid }: Reaction) => sameId(slideid, state.lesson?.sid)
  const isRecent = ({ dt }: Reaction) => Date.now() - dt < lifetime

  const recent = state.emojis.filter(reaction => isCurrent(reaction) && isRecent(reaction))
  // The entries are copies, because `receive` later overwrites listed entries in place.
  const list = ref<Reaction[]>(
    recent.slice(-maxRows).map(reaction => ({ ...reaction, status: Status.SHOWN })),
  )
  const find = ({ slideid, emoji }: Reaction) =>
    list.value.find(listed => sameId(listed.slideid, slideid) && listed.emoji === emoji)

  function receive(reaction: Reaction): void {
    if (!isCurrent(reaction)) return
    const listed = find(reaction)
    if (!listed) {
      list.value = [...list.value, { ...reaction, status: Status.SHOWN }].slice(-maxRows)
    } else if (reaction.count >= listed.count) {
      // Counts only grow, so a lower one is a late message and is ignored. Assigning in place
      // keeps the row's position and renews its `dt`, and with it its lifetime.
      Object.assign(listed, reaction, { status: Status.BUMPED })
      after(750, () => (listed.status = Status.SHOWN))
    }
  }
  onScopeDispose(subscribe(({ type, payload }) => type === 'setEmoji' && receive(payload)))

  // The sweep runs every five seconds, so a reaction stays for between five and ten.
  useIntervalFn(function fadeOut() {
    list.value = list.value.filter(isRecent)
    // The length is read only after the delay, so a reaction that arrives in between keeps the
    // emoji visible.
    after(100, () => list.value.length === 0 && dispatch('setVisibleEmoji', false))
  }, lifetime)

  watch(
    () => state.lesson?.sid,
    () => {
      list.value = []
      dispatch('setVisibleEmoji', false)
    },
  )

  return list
}
