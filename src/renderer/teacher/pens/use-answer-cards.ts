import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { serviceNow } from '@/renderer/common/service-time'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { sameId, type Id } from '@/shared/records/id'
import type { CardLabel, StrokeEntry } from '@/shared/records/pens'
import { useStore } from '@/store'
import { onScopeDispose, watch } from 'vue'
import { AnswerCardRecognizer, EmojiCounter } from './answer-card'
import { unsentAnswers, type PenAnswer } from './unsent-answers'

const retryDelay = 2000
const registrationDelay = 3000
/** The service's code for a student who has answered on a phone, or whose answer arrived although the reply was lost. */
const alreadyAnswered = 50028

/** Gives each pen a recogniser and an emoji counter, and passes what they read on to the service. */
export function useAnswerCards() {
  const { state } = useStore()
  const { lessonId, onReady, onLeave } = useLessonSession()
  const { after } = useTimers()
  /** By problem, pen and page: what a student has noted elsewhere is no part of the answer. */
  const recognizers = new Map<string, AnswerCardRecognizer>()
  /** The one that is open, or was last. Its cards are still read, as the teacher may give more time. */
  let lastProblem = state.device.currProblem
  /** When the mark that is being read was made. */
  let markedAt = 0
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
    if (reply.code !== alreadyAnswered && sameId(state.device.currProblem?.id, answer.lesson_problem_id))
      after(registrationDelay, () => void (unsentAnswers.has(answer) && sendAnswer(answer, recognizer)))
    else unsentAnswers.remove(answer)
  }

  async function sendWaiting(lessonId: Id): Promise<void> {
    const answers = unsentAnswers.read().filter(({ lesson_id }) => sameId(lesson_id, lessonId))
    await Promise.all(answers.map(answer => sendAnswer(answer)))
  }
  onReady(lesson => void sendWaiting(lesson.lessonId))
  // Nobody sends them after the lesson.
  onLeave(() => sendWaiting(lessonId.value))

  function createRecognizer(penSerial: string, problemId: Id): AnswerCardRecognizer {
    function submit(result: CardLabel[]): void {
      if (result.length === 0 || recognizer.isAnswered) return
      recognizer.setIsAnswered(true)
      const ids = { lesson_id: lessonId.value, lesson_problem_id: problemId, device_id: penSerial }
      const answer = { ...ids, result, dt: markedAt }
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

  /** Takes a mark for the last problem. The returned function reads it, also when another one is open. */
  function takeMark(penSerial: string, { pageSerial, coords }: StrokeEntry): () => void {
    const problem = lastProblem
    const isOpen = Boolean(state.device.currProblem)
    const time = serviceNow()
    return () => {
      if (!counters.has(penSerial)) {
        counters.set(penSerial, new EmojiCounter(emoji => void sendEmoji(penSerial, emoji)))
      }
      counters.get(penSerial)!.handleEmoji(coords)

      if (!problem?.id) return
      const key = [problem.id, penSerial, pageSerial].join()
      const recognizer = recognizers.get(key) ?? createRecognizer(penSerial, problem.id)
      recognizers.set(key, recognizer)
      markedAt = time
      if (isOpen || !recognizer.isSubmit(coords)) recognizer.handleObjectiveProblem(coords, problem)
    }
  }

  watch(
    () => state.device.currProblem,
    problem => {
      if (!problem) return
      lastProblem = problem
      // The pens may have changed hands since it was last open.
      recognizers.forEach(recognizer => recognizer.setIsAnswered(false))
    },
    { flush: 'sync' },
  )
  onScopeDispose(() => counters.forEach(counter => counter.stop()))

  return { takeMark }
}
