import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { serviceNow } from '@/renderer/common/service-time'
import type { Id } from '@/shared/records/id'
import type { StudentPost } from '@/shared/records/responses'
import { reactive } from 'vue'
import { SendStatus } from '../answering/submit-state'
import { isUploading, resetPic, type PictureHost } from '../picture/use-picture-upload'
import { savedDraft, savedText } from '../saved-draft'

export const maxPostLength = 1000
/** How long the button says that the post was sent. */
const sentNotice = 2000

interface Post {
  content: string
  picture: string
}

export const postedAt = ({ createTime }: StudentPost): number =>
  new Date(Number(createTime) || createTime!).getTime()

/** The service's time is known to about a second. */
const clockError = 3000

/**
 * Whether the student's newest post is this one; undefined if the service can't be asked. Students often post the same again,
 * so an older one does not count.
 */
async function isPosted({ content, picture }: Post, since: number): Promise<boolean | undefined> {
  const reply = await callService('GET', API.get_tougao_list, { start: -1, count: 1, type: 1 })
  if (!reply.ok && reply.isNetworkError) return undefined
  const newest = reply.data?.items[0]
  const isSame = newest?.content === content && (newest.picture ?? '') === picture
  return isSame && postedAt(newest) > since - clockError
}

interface PostDraft extends Pick<PictureHost, 'text' | 'imageURL' | 'imageThumbURL'> {
  /** When the first attempt began that has got no reply, so that the service may have the post. */
  unansweredSince?: number
}

/** The student's unsent post in one lesson, with its copy in local storage. */
export function createPostForm(lessonId: Id, isOver: boolean, userId?: Id) {
  const saved = savedDraft(`lessontougao${lessonId}`, userId, (): PostDraft => {
    const { text, imageURL, imageThumbURL } = host
    return { text, imageURL, imageThumbURL, unansweredSince }
  })
  const draft = isOver ? {} : saved.read()
  let unansweredSince = Number(draft.unansweredSince) || undefined

  const host: PictureHost = reactive({
    text: savedText(draft.text),
    imageURL: savedText(draft.imageURL),
    imageThumbURL: savedText(draft.imageThumbURL),
    hasImage: Boolean(savedText(draft.imageURL)),
    sendStatus: SendStatus.empty,
    cacheResult() {
      if (host.sendStatus !== SendStatus.sending) settle()
      saved.saveSoon()
    },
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
    if (host.text) saved.saveSoon()
  }

  /** Whether the service has the post now. */
  async function deliver(post: Post): Promise<boolean> {
    const isThere = unansweredSince ? await isPosted(post, unansweredSince) : false
    if (isThere !== false) return Boolean(isThere)
    // Noted before the reply, since the student may leave the lesson while it is awaited.
    unansweredSince ??= serviceNow()
    saved.saveSoon()
    const reply = await callService('POST', API.add_tougao, post)
    if (reply.ok || !reply.isNetworkError) unansweredSince = undefined
    return reply.ok
  }

  /** Returns undefined if there was nothing to send yet. */
  async function send(): Promise<'sent' | 'failed' | undefined> {
    if (host.sendStatus !== SendStatus.ready || isUploading(host)) return undefined
    host.sendStatus = SendStatus.sending
    const post = { content: host.text.trim(), picture: host.imageURL }
    if (!(await deliver(post))) {
      settle()
      return 'failed'
    }
    unansweredSince = undefined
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
