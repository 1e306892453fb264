import type { CardChanges, CardOf, CardType } from '@/shared/records/student'
import { useStore } from '@/store'
import { computed } from 'vue'
import { useStudentLesson } from './student-lesson'

/**
 * The card of the calling page. A page is mounted anew for every card, and only for a card of its own kind. It
 * keeps that card when positions shift, and `updateCard` still reaches it after the page has gone.
 */
export function useCard<Type extends CardType>(...types: Type[]) {
  const { dispatch } = useStore()
  const found = useStudentLesson().openCard.value
  if (!found || !types.includes(found.type as Type)) throw new Error('The route names no card of this page.')

  return {
    // Cards are changed in place, so this object stays current.
    card: computed(() => found as Readonly<CardOf<Type>>),
    updateCard: (changes: CardChanges<CardOf<Type>>) =>
      dispatch('student/updateCard', { key: found.key, changes }),
  }
}
