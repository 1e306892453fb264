/*
 * Runs the dialog that asks whether to hide or close the companion, and carries out the answer.
 * Hiding folds its window and marks the lesson's companion as hidden, while the speech task is
 * left running. Closing marks it as closed, closes the window, informs the caller and then stops
 * the speech task.
 */
import { bridge } from '@/renderer/common/bridge'
import type { useLectureAssistantApi } from '@/renderer/features/companion/use-lecture-assistant-api'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useI18n } from '@/renderer/ui/i18n'
import { LectureAssistantState } from '@/shared/constants'
import type { AgentConfig, SpeechTask } from '@/shared/records/ai'
import { computed, ref, type Ref } from 'vue'

/** Hiding and closing the companion, and the question that comes first. */
export function useClosing(options: {
  api: Pick<ReturnType<typeof useLectureAssistantApi>, 'stopSpeechTask' | 'toggleLectureAssistant'>
  agentConfig: Readonly<Ref<AgentConfig | undefined>>
  task: Readonly<Ref<SpeechTask | undefined>>
  onClosed: () => void
}) {
  const { api, agentConfig, task, onClosed } = options
  const { t } = useI18n()
  const visibleCloseConfirm = ref(false)

  // The fallback serves until the configuration has loaded, and for an empty name.
  const name = computed(() => agentConfig.value?.name || 'Vesko')
  const closeTipTitle = computed(() => t('AI.ConfirmClose', { name: name.value }))
  const closeTipContent = computed(() => t('AI.LectureAssistantCloseTip', { name: name.value }))
  const confirmActions = computed(() => [
    { action: 'cancel' as const, name: 'cancel', label: t('AI.Cancel') },
    { action: 'hide' as const, name: 'hidden', label: t('AI.Hide') },
    { action: 'close' as const, name: 'close', label: t('AI.Close') },
  ])

  const handleOpenConfirm = () => void (visibleCloseConfirm.value = true)
  const handleHideCloseConfirm = () => void (visibleCloseConfirm.value = false)

  function handleHideLectureAssistant(): void {
    void hideLectureAssistant()
    visibleCloseConfirm.value = false
  }

  // Just the last step is awaited, so neither a slow reply to the state change nor one to the stop
  // holds up the dialog, the window or `onClosed`.
  async function handleCloseLectureAssistant(): Promise<void> {
    visibleCloseConfirm.value = false
    void api.toggleLectureAssistant(LectureAssistantState.CLOSED)
    bridge.send('close-lecture-assistant')
    onClosed()
    // The id is read after `onClosed` has run: a callback that clears `task` would make it
    // undefined.
    await api.stopSpeechTask(task.value?.taskId)
  }

  return {
    visibleCloseConfirm,
    closeTipTitle,
    closeTipContent,
    confirmActions,
    handleOpenConfirm,
    handleHideCloseConfirm,
    handleHideLectureAssistant,
    handleCloseLectureAssistant,
  }
}

/** The companion goes on listening. */
export async function hideLectureAssistant(): Promise<void> {
  // Sent before the lesson changes, so folding doesn't wait for that call.
  bridge.send('fold-lecture-assistant')
  await changeLesson({ lessonCompanionState: LectureAssistantState.HIDDEN })
}
