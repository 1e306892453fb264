/*
 * Fetches the user's system messages, drops those that local storage lists as shown, and steps
 * through the rest, ten seconds each. Showing a message sets the timer for the next one and
 * reports the exposure to the service. A successful report adds the id to the stored list, which
 * the next fetch filters by. The same fetch supplies the address that `openAll` opens.
 */
import { API, fillAddress } from '@/renderer/common/api'
import { callQuietly, type CallFailure } from '@/renderer/common/call-service'
import { indexIpc } from '@/renderer/common/index-ipc'
import { session } from '@/renderer/common/session'
import { useTimers } from '@/renderer/common/use-timers'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import type { SystemMessage } from '@/shared/endpoints/home'
import { computed, getCurrentScope, ref } from 'vue'

const timePerMessage = 10_000
const client = { client_type: 5 }

/** Ids of the messages that this user has been shown on this computer. */
const exposureKey = () => `system_message_exposure_ids_${session.userId}`
const exposedIds = (): number[] => JSON.parse(localStorage.getItem(exposureKey()) ?? '[]')

/** Shows system messages one at a time, each only once. */
export function useSystemMessages() {
  const { after } = useTimers()
  const page = getCurrentScope()!
  const showFailure = useFailureToast()
  // Starts from the value of the last successful fetch, so the state is known before the service
  // answers.
  const hasMessage = ref(localStorage.getItem('hasMessage') === 'true')
  /** The page with all messages. */
  const jumpLink = ref('')
  const messageList = ref<SystemMessage[]>([])
  const activeMsgIndex = ref(-1)
  const message = computed(() => messageList.value[activeMsgIndex.value])

  async function fetchMessagePush(): Promise<void> {
    const reply = await callQuietly('GET', API.index.get_message_push, client)
    lastFailure = reply.ok ? undefined : reply
    const push = reply.data
    // After the page has gone, going on would start a timer that nobody stops.
    if (!push || !page.active) return
    jumpLink.value = push.jump_link
    hasMessage.value = push.has_message
    localStorage.setItem('hasMessage', String(push.has_message))
    const seen = exposedIds()
    messageList.value = push.results.filter(({ id }) => !seen.includes(id))
    updateMessageShow(0)
  }

  let lastFailure: CallFailure | undefined
  /** The icon shows from the start; its address comes with the messages. */
  async function openAll(): Promise<void> {
    // Without an address the fetch is tried again. It is quiet by itself, so its failure is told
    // only here, where the user has clicked.
    if (!jumpLink.value) await fetchMessagePush()
    if (jumpLink.value) indexIpc.openExternal(jumpLink.value)
    else if (lastFailure) showFailure(lastFailure)
  }

  let stop = () => {}
  /** Without such a message nothing shows until the next load. */
  function updateMessageShow(index: number): void {
    // Cancels the pending step when an index is set by hand; otherwise two chains of timers would
    // run side by side.
    stop()
    activeMsgIndex.value = index
    // With two messages, index 2 finds none: the chain ends without a timer or a report. An empty
    // list ends the same way at index 0.
    if (!message.value) return
    stop = after(timePerMessage, () => updateMessageShow(index + 1))
    void handleExposureMessage(message.value)
  }

  async function handleExposureMessage({ id }: SystemMessage): Promise<void> {
    if (exposedIds().includes(id)) return
    const key = exposureKey()
    const reported = await callQuietly('POST', fillAddress(API.index.message_exposure, { id }), client)
    // After a failed report the id stays unrecorded, so the message can appear again after the
    // next fetch.
    if (reported.ok) localStorage.setItem(key, JSON.stringify([...exposedIds(), id]))
  }

  function handleMessageHits({ id, link }: SystemMessage): void {
    indexIpc.openExternal(link)
    void callQuietly('POST', fillAddress(API.index.message_hits, { id }), client)
  }

  return {
    hasMessage,
    openAll,
    messageList,
    activeMsgIndex,
    message,
    fetchMessagePush,
    updateMessageShow,
    handleMessageHits,
  }
}
