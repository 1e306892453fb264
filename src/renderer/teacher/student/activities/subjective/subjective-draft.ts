import type { ShortAnswerResult } from '@/shared/endpoints/problems'
import type { Id } from '@/shared/records/id'
import { reactive } from 'vue'
import { SendStatus } from '../answering/submit-state'
import { savedDraft, savedText } from '../saved-draft'

export const maxLength = 1000

/**
 * The unsent answer to one problem. It is kept in local storage under that problem's id, so a late save or
 * upload can't reach another problem.
 */
export function createSubjectiveDraft(problemId: Id | undefined, userId?: Id) {
  const saved = savedDraft(`lessonsubjective${problemId}`, userId, (): ShortAnswerResult | undefined => {
    if (draft.isBorrowed) return undefined
    const pics = draft.imageURL ? [{ pic: draft.imageURL, thumb: draft.imageThumbURL }] : []
    return { content: draft.text, pics }
  })

  const draft = reactive({
    text: '',
    hasImage: false,
    failedPicture: undefined as File | undefined,
    imageURL: '',
    imageThumbURL: '',
    sendStatus: SendStatus.empty as SendStatus,
    /** The content is a team mate's answer, which the student has not changed. It is not saved. */
    isBorrowed: false,

    cacheResult(): void {
      draft.isBorrowed = false
      saved.saveSoon()
    },

    fill({ content, pics }: Partial<ShortAnswerResult>): void {
      draft.text = savedText(content).slice(0, maxLength)
      draft.imageURL = savedText(pics?.[0]?.pic)
      draft.imageThumbURL = savedText(pics?.[0]?.thumb)
      draft.hasImage = Boolean(draft.imageURL)
      draft.failedPicture = undefined
    },

    restore(): void {
      draft.fill(saved.read())
    },
  })

  return draft
}
