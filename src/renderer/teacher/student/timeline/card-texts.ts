/** The cards' texts are looked up when they are shown, so that they follow a change of the language. */
import { i18n } from '@/renderer/ui/i18n'
import { ProblemType } from '@/shared/constants'
import { CardType, type MessageCard, type TimelineCard } from '@/shared/records/student'

const { t, tFamily } = i18n

/**
 * The translated text wins only if the entry is an event with a code and the lookup gives a
 * non-empty text. In every other case the message stored on the card is shown.
 */
export function messageOf({ event, oriMessage }: MessageCard): string {
  return (
    (event?.type === 'event' && event.code && tFamily('student', event.code, event.replace)) || oriMessage
  )
}

export interface Caption {
  icon: string
  text: string
  /** A second line. */
  detail?: string
}

/** What stands for a card that is not shown by a picture. */
export function captionOf(card: TimelineCard): Caption | undefined {
  // A missing page number, or 0, gives undefined, so the caption has no second line. That happens
  // to a review whose problem is not known.
  const page = (number?: number) => (number ? t('student.pno', { number }) : undefined)
  switch (card.type) {
    case CardType.PROBLEM: {
      const isVote = card.problemType === ProblemType.Polling
      return { icon: 'icon-xiti', text: t(isVote ? 'student.newvote' : 'student.newprob') }
    }
    case CardType.QUIZ: {
      const detail = t('student.totalprob', { number: card.count ?? 0 })
      return { icon: 'icon-shijuan2', text: card.papername ?? '', detail }
    }
    case CardType.RED_PACKET: {
      // With a length of 3 the text names the number 3; with 0 or no length it only says that a
      // bonus was received.
      const text = card.length ? t('student.gainbonus', { number: card.length }) : t('student.recvbonus')
      return { icon: 'icon-hongbao1', text }
    }
    case CardType.POST:
      return { icon: 'icon-tougao', text: t('student.sharepostpush') }
    case CardType.ANSWER:
      return { icon: 'icon-zhuguanti', text: t('student.sharesubjective') }
    case CardType.GROUP:
      // Any group type other than `free` is captioned as random.
      return card.groupType === 'free'
        ? { icon: 'icon-fenzu', text: t('student.freegrouping'), detail: t('student.enterpassword') }
        : { icon: 'icon-fenzu', text: t('student.randomized'), detail: t('student.viewresults') }
    case CardType.REVIEW:
      return { icon: 'icon-huping', text: t('student.launchedgrading'), detail: page(card.pageIndex) }
    case CardType.ANALYSIS:
      return { icon: 'iconjiexi', text: t('student.answerpublished'), detail: page(card.pageIndex) }
    // Slides, boards, shared boards, screenshots and messages end here, so callers must be ready
    // for undefined.
    default:
      return undefined
  }
}
