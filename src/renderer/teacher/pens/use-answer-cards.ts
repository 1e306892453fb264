import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { serviceNow } from '@/renderer/common/service-time'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { sameId, type Id } from '@/shared/records/id'
import type { CardLabel, PenPoint } from '@/shared/records/pens'
import { useStore } from '@/store'
import { onScopeDispose, watch } from 'vue'
import { AnswerCardRecognizer, EmojiCounter } from './answer-card'
import { unsentAnswers, type PenAnswer } from './unsent-answers'

const retryDelay = 2000
const registrationDelay = 3000

/** Gives each pen a recogniser and an emoji counter, and passes what they read on to the service. */
export function useAnswerCards() {
  const { state } = useStore()
  const { lessonId, onReady } = useLessonSession()
  const { after } = useTimers()
  const recognizers = new Map<string, AnswerCardRecognizer>()
  const counters = new Map<string, EmojiCounter>()

  /** The student cannot see a failure, so the answer is repeated until the service takes it or the question is over. */
  async function sendAnswer(answer: PenAnswer, recognizer?: AnswerCardRecognizer): Promise<void> {
    const reply = await callService('POST', API.device.answer_lesson_problem, answer)
    if (reply.ok) {
      recognizer?.setIsAnswered(true)
      return unsentAnswers.remove(answer)
    }
    console.error('answer_lesson_problem:', reply.message)
    if (reply.isTemporary) after(retryDelay, () => void sendAnswer(answer, recognizer))
    // If the sign-in has expired, the answer waits until the lesson is entered again.
    if (!reply.isFinal) return
    recognizer?.setIsAnswered(false)
    // A spare pen is often registered only after the student has answered with it.
    if (sameId(state.device.currProblem?.id, answer.lesson_problem_id))
      after(registrationDelay, () => void (unsentAnswers.has(answer) && sendAnswer(answer, recognizer)))
    else unsentAnswers.remove(answer)
  }
  onReady(({ lessonId }) => {
    const answers = unsentAnswers.read().filter(({ lesson_id }) => sameId(lesson_id, lessonId))
    answers.forEach(answer => void sendAnswer(answer))
  })

  function createRecognizer(penSerial: string, problemId: Id): AnswerCardRecognizer {
    function submit(result: CardLabel[]): void {
      if (result.length === 0 || recognizer.isAnswered) return
      recognizer.setIsAnswered(true)
      const ids = { lesson_id: lessonId.value, lesson_problem_id: problemId, device_id: penSerial }
      const answer = { ...ids, result, dt: serviceNow() }
      unsentAnswers.add(answer)
      void sendAnswer(answer, recognizer)
    }
    const recognizer = new AnswerCardRecognizer(submit, () => console.log('Answer card reset:', penSerial))
    return recognizer
  }

  async function sendEmoji(device_id: string, emoji: CardLabel): Promise<void> {
    const slide_id = state.lesson?.sid
    if (!slide_id || state.normalSet.show_emoji === 0) return
    const body = { lesson_id: lessonId.value, slide_id, device_id, emoji }
    const reply = await callService('POST', API.device.send_emoji, body)
    if (!reply.ok) console.error('send_emoji:', reply.message)
  }

  function readMark(penSerial: string, stroke: PenPoint[]): void {
    if (!counters.has(penSerial)) {
      counters.set(penSerial, new EmojiCounter(emoji => void sendEmoji(penSerial, emoji)))
    }
    counters.get(penSerial)!.handleEmoji(stroke)

    const problem = state.device.currProblem
    if (!problem?.id) return
    if (!recognizers.has(penSerial)) recognizers.set(penSerial, createRecognizer(penSerial, problem.id))
    recognizers.get(penSerial)!.handleObjectiveProblem(stroke, problem)
  }

  watch(
    () => state.device.currProblem?.id,
    () => recognizers.clear(),
    { flush: 'sync' },
  )
  onScopeDispose(() => counters.forEach(counter => counter.stop()))

  return { readMark }
}
