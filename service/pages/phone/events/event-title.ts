/*
 * Picks the title of a lesson event in the phone's language. In English, the event's code selects
 * a template and its numbered placeholders are filled from the event's `replace` list. In Chinese,
 * or for a code without a template, the service's own title is used.
 */
import { language } from '../texts'

const english: Partial<Record<string, string>> = {
  LESSON_START: 'The lesson has started',
  LESSON_FINISH: 'The lesson is over',
  SHOW_PRESENTATION: 'New slides: {0}',
  SHOW_FINISH: 'The slide show {0} has ended',
  DANMU_ON: 'The teacher turned danmu on',
  DANMU_OFF: 'The teacher turned danmu off',
  RANDOM_PICK: 'Picked at random: {0}{1}',
  QUIZ_FINISH: 'The quiz {0} has been collected',
  FREE_GROUP_CANCEL: 'The teacher cancelled the free grouping',
  RANDOM_GROUP_CANCEL: 'The teacher cancelled the random grouping',
  LIVE_ON: 'The teacher started a live stream',
  LIVE_OFF: 'The teacher ended the live stream',
  INTERACTIVE_ON: 'The teacher turned interaction on',
  INTERACTIVE_OFF: 'The teacher turned interaction off',
}

/** The service sends Chinese titles; English ones are made from the event's code. */
export function eventTitle(event: { title?: string; code?: string; replace?: string[] }): string | undefined {
  const template = language.value === 'en' ? english[event.code ?? ''] : undefined
  // RANDOM_PICK with replace ['Li', ' Wei'] gives "Picked at random: Li Wei"; a missing entry
  // becomes empty text.
  return template?.replace(/\{(\d)\}/g, (_all, n: string) => event.replace?.[Number(n)] ?? '') ?? event.title
}
