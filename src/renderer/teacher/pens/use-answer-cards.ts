import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { deployment } from '@/shared/deployment'
import { sameId, type Id } from '@/shared/records/id'
import type { CardLabel, StrokeEntry } from '@/shared/records/pens'
import { useStore } from '@/store'
import { useLocalStorage } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { EmojiCounter, type AnswerCardRecognizer } from './answer-card'
import { createCardReader, type Submission } from './card-reader'
import { unsentAnswers, type PenAnswer } from './unsent-answers'

const retryDelay = 2000
const registrationDelay = 3000
/** The service's code for a student who has answered on a phone, or whose answer arrived although the reply was lost. */
const alreadyAnswered = 50028

/**
 * Gives each pen a recogniser and an emoji counter, and passes what they read on to the service.
 *
 * Only what is marked on the answer card counts. Unless the deployment names the card's page, it is the one on which somebody
 * has last answered a question with marks alone. Answers on other pages wait, in case theirs turns out to be the card.
 */
export function useAnswerCards() {
  const { state } = useStore()
  const { lessonId, onReady, onLeave } = useLessonSession()
  const { after } = useTimers()
  const foundCard = useLocalStorage('answer_card_page', '', { writeDefaults: false })
  const isCard = (pageSerial: string) => pageSerial === (deployment.answerCardPage || foundCard.value)
  let elsewhere: { pageSerial: string; send: () => void }[] = []
  const reader = createCardReader(submit)
  const counters = new Map<string, EmojiCounter>()

  /** The student cannot see a failure, so the answer is repeated until the service takes it or the question is over. */
  async function sendAnswer(answer: PenAnswer, recognizer?: AnswerCardRecognizer): Promise<void> {
    const reply = await callService('POST', API.device.answer_lesson_problem, answer)
    if (reply.ok) return unsentAnswers.remove(answer)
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

  function submit({ recognizer, pageSerial, hasOnlyMarks, ...marked }: Submission): void {
    if (recognizer.isAnswered) return
    recognizer.setIsAnswered(true)
    const ids = {
      lesson_id: lessonId.value,
      lesson_problem_id: marked.problemId,
      device_id: marked.penSerial,
    }
    const answer = { ...ids, result: marked.result, dt: marked.at }
    function send(): void {
      unsentAnswers.add(answer)
      void sendAnswer(answer, recognizer)
    }
    if (hasOnlyMarks) foundCard.value = pageSerial
    elsewhere.push({ pageSerial, send })
    const onCard = elsewhere.filter(one => isCard(one.pageSerial))
    elsewhere = elsewhere.filter(one => !onCard.includes(one))
    onCard.forEach(one => one.send())
  }

  async function sendEmoji(device_id: string, emoji: CardLabel): Promise<void> {
    const slide_id = state.lesson?.sid
    if (!slide_id || state.normalSet.show_emoji === 0) return
    const body = { lesson_id: lessonId.value, slide_id, device_id, emoji }
    const reply = await callService('POST', API.device.send_emoji, body)
    if (!reply.ok) console.error('send_emoji:', reply.message)
  }

  /** Returns whether the stroke is on the answer card. */
  function read(penSerial: string, stroke: StrokeEntry): boolean {
    reader.read(penSerial, stroke)
    if (!isCard(stroke.pageSerial)) return false
    if (!counters.has(penSerial)) {
      counters.set(penSerial, new EmojiCounter(emoji => void sendEmoji(penSerial, emoji)))
    }
    counters.get(penSerial)!.handleEmoji(stroke.coords)
    return true
  }

  onScopeDispose(() => counters.forEach(counter => counter.stop()))

  return { ...reader, read }
}
