import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { Id } from '@/shared/records/id'
import { reactive } from 'vue'
import { isUploading, resetPic, SendStatus, type PictureHost } from '../picture/use-picture-upload'

export const maxPostLength = 1000
const saveDelay = 3000
/** How long the button says that the post was sent. */
const sentNotice = 2000

type PostDraft = Pick<PictureHost, 'text' | 'imageURL' | 'imageThumbURL'>

function readDraft(key: string): PostDraft {
  let saved: Partial<Record<keyof PostDraft, unknown>> | null = null
  try {
    saved = JSON.parse(localStorage.getItem(key) ?? 'null') as typeof saved
  } catch {
    // A damaged draft counts as none.
  }
  const field = (name: keyof PostDraft) => (typeof saved?.[name] === 'string' ? saved[name] : '')
  return { text: field('text'), imageURL: field('imageURL'), imageThumbURL: field('imageThumbURL') }
}

/** The student's unsent post in one lesson, with its copy in local storage. */
export function createPostForm(lessonId: Id, isOver: boolean) {
  const key = `lessontougao${lessonId}`
  const draft = isOver ? { text: '', imageURL: '', imageThumbURL: '' } : readDraft(key)
  let saveTimer: ReturnType<typeof setTimeout> | undefined

  const host: PictureHost = reactive({
    ...draft,
    hasImage: Boolean(draft.imageURL),
    sendStatus: SendStatus.empty,
    cacheResult() {
      clearTimeout(saveTimer)
      saveTimer = setTimeout(save, saveDelay)
    },
  })
  settle()

  function save(): void {
    const { text, imageURL, imageThumbURL } = host
    try {
      localStorage.removeItem(key)
      localStorage.setItem(key, JSON.stringify({ text, imageURL, imageThumbURL } satisfies PostDraft))
    } catch {
      // The storage is full; the post is still in the form.
    }
  }

  /** Sets the state that the content calls for. */
  function settle(): void {
    if (isOver) host.sendStatus = SendStatus.closed
    else host.sendStatus = host.text || host.imageURL ? SendStatus.ready : SendStatus.empty
  }

  function setText(text: string): void {
    host.text = text.slice(0, maxPostLength)
    if (isOver) return
    if (host.sendStatus < SendStatus.sending) settle()
    if (host.text) host.cacheResult()
  }

  /** Returns undefined if there was nothing to send yet. */
  async function send(): Promise<'sent' | 'failed' | undefined> {
    if (host.sendStatus !== SendStatus.ready || isUploading(host)) return undefined
    host.sendStatus = SendStatus.sending
    const reply = await callService('POST', API.add_tougao, {
      content: host.text.trim(),
      picture: host.imageURL,
    })
    if (!reply.ok) {
      settle()
      return 'failed'
    }
    clearTimeout(saveTimer)
    localStorage.removeItem(key)
    host.text = ''
    resetPic(host)
    if (!isOver) host.sendStatus = SendStatus.sent
    setTimeout(() => host.sendStatus === SendStatus.sent && settle(), sentNotice)
    return 'sent'
  }

  /** The lesson has ended. */
  function close(): void {
    isOver = true
    settle()
  }

  return { host, setText, send, close }
}

export type PostForm = ReturnType<typeof createPostForm>
