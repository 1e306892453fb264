import type { FromAddin } from '@/shared/addin-messages'
import { sameId } from '@/shared/records/id'
import type { Lesson } from '@/shared/records/lesson'

type Remembered = NonNullable<Lesson['shows']>
/** A show as it was entered, on the slide that was turned last. */
export type Show = NonNullable<Remembered[string]>
export type ShowPlace = Show['place']

/** PowerPoint's shows that run. Each open file can have one, and two can run on two displays. */
export interface Shows {
  /** In the order in which they were entered or turned. */
  readonly entered: readonly Show[]
  /** The display of one that has begun: its waiting room covers the others until it is entered, or ends. */
  readonly begun?: ShowPlace
}

export const noShows: Shows = { entered: [] }

/** The class follows the show that was entered or turned last. */
export const followedShow = ({ entered, begun }: Shows): Show | undefined =>
  begun ? undefined : entered.at(-1)

export type ShowMessage =
  FromAddin<'beginslideshow' | 'showpresentation' | 'showfinished'> | Required<FromAddin<'slidenav'>>

/** What a message of the add-in makes of the shows. The lesson remembers those from before a restart, which may have ended. */
export function nextShows(shows: Shows, message: ShowMessage, remembered: Remembered = {}): Shows {
  const { entered, begun } = shows
  if (message.op === 'beginslideshow') return { entered, begun: { left: message.left, top: message.top } }

  const { presentation } = message
  const known = entered.find(show => sameId(show.presentation, presentation))
  const others = entered.filter(show => show !== known)
  switch (message.op) {
    case 'showpresentation': {
      const place = begun ?? known?.place ?? {}
      return { entered: [...others, { ...message, place, preslocalpath: undefined }] }
    }
    case 'slidenav': {
      const { to: slideindex, slideid, step, total, im } = message
      const show = known ?? remembered[String(presentation)]
      // The repeat of a slide comes late, and takes the class to no other show.
      if (!show || (!im && known !== entered.at(-1))) return shows
      return { entered: [...others, { ...show, slideindex, slideid, step, total }], begun }
    }
    case 'showfinished':
      if (known) return { entered: others, begun }
      // Only begun. If the add-in names none, all have ended.
      return begun || presentation ? { entered } : noShows
  }
}
