import type { ShortAnswerResult } from '@/shared/endpoints/problems'
import type { Id } from '@/shared/records/id'
import { reactive } from 'vue'
import { SendStatus } from '../picture/use-picture-upload'

export const maxLength = 1000
const saveDelay = 3000

/**
 * The unsent answer to one problem. It is kept in local storage under that problem's id, so a late save or
 * upload can't reach another problem.
 */
export function createSubjectiveDraft(problemId: Id | undefined) {
  const storageKey = `lessonsubjective${problemId}`
  let timer: ReturnType<typeof setTimeout> | undefined

  const draft = reactive({
    text: '',
    hasImage: false,
    imageURL: '',
    imageThumbURL: '',
    sendStatus: SendStatus.empty as SendStatus,
    /** The content is a team mate's answer, which the student has not changed. It is not saved. */
    isBorrowed: false,

    cacheResult(): void {
      draft.isBorrowed = false
      clearTimeout(timer)
      timer = setTimeout(save, saveDelay)
      window.addEventListener('pagehide', save)
    },

    fill({ content = '', pics }: Partial<ShortAnswerResult>): void {
      const { pic = '', thumb = '' } = pics?.[0] ?? {}
      const text = content.slice(0, maxLength)
      Object.assign(draft, { text, hasImage: Boolean(pic), imageURL: pic, imageThumbURL: thumb })
    },

    restore(): void {
      try {
        draft.fill(JSON.parse(localStorage.getItem(storageKey) ?? '{}') as Partial<ShortAnswerResult>)
      } catch {
        console.error(`Unreadable draft of problem ${problemId}`)
      }
    },
  })

  function save(): void {
    window.removeEventListener('pagehide', save)
    if (draft.isBorrowed) return
    const pics = draft.imageURL ? [{ pic: draft.imageURL, thumb: draft.imageThumbURL }] : []
    try {
      localStorage.setItem(storageKey, JSON.stringify({ content: draft.text, pics }))
    } catch {
      // The storage is full; the draft still lives as long as the lesson page.
    }
  }

  return draft
}
