/*
 * Derives the invite code, share link and invitation text from the lesson, classroom and server in
 * the store. The three copy actions end in one helper, which puts the text on the clipboard and
 * then dispatches a confirmation. Values are read at the moment of the click.
 */
import { copyText } from '@/renderer/common/copy-text'
import { useI18n } from '@/renderer/ui/i18n'
import { PlatformKeyById, ShortLinkBaseById } from '@/shared/constants'
import { useStore } from '@/store'
import { computed } from 'vue'

const linkCopied = { zh_CN: '分享链接复制成功', en: 'Share link has been copied.' }

/** The lesson's code, link and invitation text. Each `copy…` puts one on the clipboard. */
export function useInvitation() {
  const { state, dispatch } = useStore()
  const { t, tFamily, locale } = useI18n()

  const inviteCode = computed(() => state.lesson?.inviteCode ?? '')
  /** Opens the lesson from any browser. */
  const shareLink = computed(() => {
    // A server index without an entry falls back to entry 0. A falsy code is returned as it is, so
    // the base never stands alone as a link.
    const base = ShortLinkBaseById[state.serverInfo.index] ?? ShortLinkBaseById[0]
    return inviteCode.value && `${base}${inviteCode.value}`
  })

  async function copy(text: string, done: string): Promise<void> {
    // If copying rejects, no confirmation is dispatched and the caller gets the rejection.
    await copyText(text)
    dispatch('setMessage', done)
  }

  function copyInvitation(): Promise<void> {
    const { lesson, classroom, serverInfo } = state
    const text = t('teacher.invitation', {
      teacherName: lesson?.teacher?.name ?? '',
      courseName: classroom.courseName ?? '',
      className: classroom.name ?? '',
      link: shareLink.value,
      envName: tFamily('common', PlatformKeyById[serverInfo.index] ?? 'lmr'),
      inviteCode: inviteCode.value,
    })
    return copy(text, t('teacher.invitationcopied'))
  }

  return {
    inviteCode,
    shareLink,
    copyInvitation,
    copyCode: () => copy(inviteCode.value, t('teacher.codecopiedtips')),
    copyLink: () => copy(shareLink.value, linkCopied[locale.value]),
  }
}
