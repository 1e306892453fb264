import { checkinByCode, type JoinedLesson } from '@/renderer/common/lesson/lesson-calls'
import { session } from '@/renderer/common/session'
import type { ApiResponse } from '@/renderer/common/request'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { PlatformKeyById } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { watch } from 'vue'
import { CheckinSource } from './lesson-entry'
import { readLessonLink } from './lesson-link'

interface Host {
  /** Whether the page knows who is signed in. */
  isReady: () => boolean
  /** The lesson that the page shows, if any: it is not left without a question. */
  lessonId?: () => Id | undefined
  /** Goes into the lesson. */
  enter: (lesson: JoinedLesson) => void
  /** Goes to the login page, which chooses the link's server. The link waits there. */
  signIn: () => void
}

/** Joins the lesson of a link that somebody has opened, as soon as the page can. */
export function useLessonLink({ isReady, lessonId, enter, signIn }: Host): void {
  const { state, dispatch } = useStore()
  const { t, tFamily, locale } = useI18n()
  const confirm = useOwnConfirm()
  const toast = useToast()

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

  function refusalText({ code, msg, data }: ApiResponse<{ university_name?: string } | null>): string {
    const school = code === 50019 && data?.university_name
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
    const reply = await checkinByCode(wanted.code, CheckinSource.LINK).catch(
      (error): ApiResponse<JoinedLesson> => {
        console.error('checkin:', error)
        return { code: -1, data: {} as JoinedLesson }
      },
    )
    // Until he leaves it, the calls of the lesson that he is in need its own token.
    if (current) session.Authorization = token
    dispatch('setDeepLinks', null)

    if (!reply) return // signed out, and told so
    if (reply.code !== 0) {
      return toast({ message: refusalText(reply as ApiResponse<never>), type: 'error', duration: 3000 })
    }
    if (!current) return enter(reply.data)
    if (!sameId(reply.data.lessonId, current)) {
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
