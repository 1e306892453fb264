import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { Id } from '@/shared/records/id'
import { reactive } from 'vue'
import { isUploading, resetPic, SendStatus, type PictureHost } from '../picture/use-picture-upload'
import { savedDraft, savedText } from '../saved-draft'

export const maxPostLength = 1000
/** How long the button says that the post was sent. */
const sentNotice = 2000

interface Post {
  content: string
  picture: string
}

/** Whether the student's newest post is this one. */
async function isPosted({ content, picture }: Post): Promise<boolean> {
  const { data } = await callService('GET', API.get_tougao_list, { start: -1, count: 1, type: 1 })
  const newest = data?.items[0]
  return newest?.content === content && (newest.picture ?? '') === picture
}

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
  /** The last attempt got no reply, so the service may have the post. */
  let mayHaveArrived = false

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
    const post = { content: host.text.trim(), picture: host.imageURL }
    if (!mayHaveArrived || !(await isPosted(post))) {
      const reply = await callService('POST', API.add_tougao, post)
      mayHaveArrived = !reply.ok && reply.isNetworkError
      if (!reply.ok) {
        settle()
        return 'failed'
      }
    }
    mayHaveArrived = false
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
