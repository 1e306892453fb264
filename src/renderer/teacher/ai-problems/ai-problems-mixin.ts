import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { reactive, toRaw } from 'vue'
import type { ProblemsApi } from './ai-problems-api-mixin'
import { isProblem, moveOnePageOn, type GeneratedProblem } from './generated-problem'

/** What the teacher does with the cards. */
export function aiProblemsMixin({ generation, generateProblem, reportClickLog }: ProblemsApi) {
  const showFailure = useFailureToast()
  const groupOf = ({ Group }: GeneratedProblem) =>
    generation.groupProblems.find(({ group }) => group === Group)

  /** Shows the group's next alternative in the card's place. */
  function handleChangeProblem(card: GeneratedProblem): void {
    reportClickLog('换一换')
    const group = groupOf(card)
    const place = generation.problems.findIndex(({ Title }) => Title === card.Title)
    if (!group || place < 0) return
    group.currIndex = (group.currIndex + 1) % group.problems.length
    const chosen = group.problems[group.currIndex]!
    chosen.GroupIndex = group.currIndex
    const copy = reactive({ ...structuredClone(toRaw(chosen)), isRefresh: true })
    generation.problems[place] = copy
    void generateProblem(copy)
  }

  const handlePraise = (card: GeneratedProblem) => sendFeedback(card, card.Feedback === true ? null : true)
  const handleBadReview = (card: GeneratedProblem) =>
    sendFeedback(card, card.Feedback === false ? null : false)

  async function sendFeedback(card: GeneratedProblem, feedback: boolean | null): Promise<void> {
    const before = card.Feedback
    const show = (value: typeof before) => {
      card.Feedback = value
      updateProblemStatus(card, { key: 'Feedback', value })
    }
    show(feedback)
    const group = groupOf(card)
    if (!group) return
    const fields = { id: generation.pptId, group: card.Group, index: group.currIndex, feedback }
    const reply = await callService('POST', API.set_ai_problems_feedback, fields)
    if (reply.ok) return
    showFailure(reply)
    if (card.Feedback === feedback) show(before)
  }

  /** Tells the service that the question was inserted. */
  async function submitProblemUsage({
    Group: group,
    GroupIndex: index = 0,
  }: GeneratedProblem): Promise<void> {
    const { pptId: id } = generation
    if (id) await callService('POST', API.send_ai_problems_usage, { id, group, index })
  }

  /** Keeps a field on the alternative itself, so that it is still set when the card comes back. */
  function updateProblemStatus<Key extends 'hasInsert' | 'Feedback'>(
    card: GeneratedProblem,
    { key, value }: { key: Key; value: GeneratedProblem[Key] },
  ): void {
    const group = groupOf(card)
    const shown = group?.problems[group.currIndex]
    if (shown) shown[key] = value
  }

  /** A slide was inserted, so the pages of the later groups have moved on. */
  function updateProblemPosition({ Group }: GeneratedProblem): void {
    const { groupProblems, insertedGroups, problems } = generation
    insertedGroups.push(Group)
    // A card that has replaced another is a copy of its alternative.
    const all = [...groupProblems.flatMap(group => group.problems), ...problems.filter(isProblem)]
    for (const card of new Set(all)) if (card.Group > Group) moveOnePageOn(card)
  }

  return {
    handleChangeProblem,
    handlePraise,
    handleBadReview,
    submitProblemUsage,
    updateProblemStatus,
    updateProblemPosition,
  }
}
