import type { CallFailure } from '@/renderer/common/call-service'
import { checkinByCode } from '@/renderer/features/lesson/lesson-calls'
import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { PlatformKeyById } from '@/shared/constants'
import { isOldLesson, type JoinedLesson } from '@/shared/endpoints/lessons'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { onScopeDispose, watch } from 'vue'
import { CheckinSource } from './lesson-entry'
import { readLessonLink } from './lesson-link'

interface Host {
  /** Whether the signed-in user has been loaded. */
  isReady: () => boolean
  /** The lesson that the page shows, if any. Leaving it needs confirmation. */
  lessonId?: () => Id | undefined
  /** Goes into the lesson. */
  enter: (lesson: JoinedLesson) => void
  /** Opens the login page, which switches to the link's server. The link stays stored. */
  signIn: () => void
}

/** Joins the lesson of a deep link as soon as the page is ready. */
export function useLessonLink({ isReady, lessonId, enter, signIn }: Host): void {
  const { state, dispatch } = useStore()
  const { t, tFamily, locale } = useI18n()
  const confirm = useOwnConfirm()
  const toast = useToast()
  const leaving = new AbortController()
  onScopeDispose(() => leaving.abort())

  const ask = (message: string, answers: { confirm: () => void; cancel?: () => void }) =>
    confirm({
      data: {
        title: t('common.prompt'),
        message,
        confirmText: t('common.confirm'),
        cancelText: t('common.cancel'),
        showCancel: true,
      },
      ...answers,
    })

  function refusalText({ code, msg, details }: CallFailure<{ university_name?: string }>): string {
    const school = code === 50019 && details?.university_name
    if (school && locale.value !== 'en') {
      return `您未作身份绑定，该班级只允许${school}人员进入，请绑定后重新加入班级。`
    }
    return msg || tFamily('code', code ?? '') || t('index.networkerrtips')
  }

  async function join(link: string): Promise<void> {
    const wanted = readLessonLink(link)
    if (!wanted) return
    const current = lessonId?.()
    if (wanted.env !== state.serverInfo.index) {
      if (!current) return signIn()
      const envName = tFamily('common', PlatformKeyById[wanted.env] ?? 'lmr')
      return ask(t('student.switchserver', { envName }), {
        confirm: signIn,
        cancel: () => dispatch('setDeepLinks', null),
      })
    }

    const token = session.Authorization
    const config = current ? { signal: leaving.signal } : undefined
    const reply = await checkinByCode(wanted.code, CheckinSource.LINK, config)
    // The page that has come in its place joins the link's lesson.
    if (leaving.signal.aborted) return
    // Requests of the current lesson need its token until the user leaves it.
    if (current) session.Authorization = token
    dispatch('setDeepLinks', null)

    if (!reply.ok) {
      if (reply.reason === 'signed-out' || reply.reason === 'cancelled') return
      console.error('checkin:', reply.message)
      return toast({ message: refusalText(reply), type: 'error', duration: 3000 })
    }
    if (!current) return enter(reply.data)
    if (isOldLesson(reply.data) || !sameId(reply.data.lessonId, current)) {
      ask(t('student.sureleave'), { confirm: () => enter(reply.data) })
    }
  }

  watch(
    () => isReady() && state.deepLinks,
    link => {
      if (link) join(link).catch(error => console.error('[init] exception:%s', error))
    },
    { immediate: true },
  )
}
