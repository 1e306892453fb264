import type { MessageHandlers } from '@/renderer/common/lesson/use-lesson-socket'
import type { AddinMessage } from '@/shared/records/addin'
import { inject, provide, type InjectionKey, type Ref } from 'vue'

/** What the lesson page does for its panels and for the pages that show inside it. */
export interface LessonPage {
  /** Hears of these messages of the lesson while the calling component is there. */
  onMessages: (handlers: MessageHandlers) => void
  /** Ends the lesson for everybody, because the add-in said so if it is given. */
  endLesson: (cause?: AddinMessage) => Promise<void>
  /** Goes home while the lesson runs on. */
  quitLesson: () => Promise<void>
  /** Leaves the lesson to another teacher and watches it; `agreed` when he had asked for it. */
  becomeStudent: (agreed?: boolean) => Promise<void>
  /** The loading overlay covers the page. */
  visibleLoading: Ref<boolean>
}

const key: InjectionKey<LessonPage> = Symbol('lesson page')

export const provideLessonPage = (page: LessonPage): void => provide(key, page)

export function useLessonPage(): LessonPage {
  const page = inject(key)
  if (!page) throw new Error('This component shows only inside the lesson page.')
  return page
}
