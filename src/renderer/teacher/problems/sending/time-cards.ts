/*
 * Turns limits in seconds into the cards of a choice, with titles translated at the time of the
 * call.
 */
import { i18n } from '@/renderer/ui/i18n'
import type { Card } from './card-grid.vue'
import { describeLimit } from './time-limits'

/** A heading card, then one card for each limit. */
export const timeCards = (limits: number[]): (Card & { limit?: number })[] => [
  { title: i18n.t('teacher.selecttime'), icon: 'iconbackx', isHeading: true },
  ...limits.map(limit => {
    // A limit of -1 has no figure and gets an icon instead.
    const { figure, unit } = describeLimit(limit)
    return { limit, figure, title: unit, icon: figure ? undefined : 'iconzhengjishix' }
  }),
]
