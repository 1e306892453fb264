import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { Id } from '@/shared/records/id'
import { reactive } from 'vue'
import { isUploading, resetPic, SendStatus, type PictureHost } from '../picture/use-picture-upload'
import { savedDraft, savedText } from '../saved-draft'

export const maxPostLength = 1000
/** How long the button says that the post was sent. */
const sentNotice = 2000

type PostDraft = Pick<PictureHost, 'text' | 'imageURL' | 'imageThumbURL'>

/** The student's unsent post in one lesson, with its copy in local storage. */
export function createPostForm(lessonId: Id, isOver: boolean, userId?: Id) {
  const saved = savedDraft(`lessontougao${lessonId}`, userId, (): PostDraft => {
    const { text, imageURL, imageThumbURL } = host
    return { text, imageURL, imageThumbURL }
  })
  const draft = isOver ? {} : saved.read()

  const host: PictureHost = reactive({
    text: savedText(draft.text),
    imageURL: savedText(draft.imageURL),
    imageThumbURL: savedText(draft.imageThumbURL),
    hasImage: Boolean(savedText(draft.imageURL)),
    sendStatus: SendStatus.empty,
    cacheResult: saved.saveSoon,
  })
  settle()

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
    saved.remove()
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
