/*
 * Collects the areas of the simulation into one record, so that their actions and rules can be
 * reached by name. Each entry is checked to be an Area while its own key is kept, and the type of
 * area names is derived from those keys.
 */
import type { Area } from '../story/area'
import { answers } from './answers'
import { boards } from './boards'
import { chats } from './chats'
import { cloudDocuments } from './cloud'
import { colleague } from './colleague'
import { desks } from './desks'
import { director } from './director'
import { editing } from './editing'
import { groups } from './groups'
import { life } from './life'
import { mishaps } from './mishaps'
import { onAir } from './on-air'
import { papers } from './papers'
import { pens } from './pens'
import { publishedResults } from './published'
import { reviews } from './reviews'
import { seminar } from './seminar'
import { sharedComputers } from './shared-computers'
import { shown } from './shown'
import { summary } from './summary'
import { talk } from './talk'
import { timeline } from './timeline'
import { updates } from './updates'
import { windows } from './windows'

/** Who may do what in a lesson, and what must be true. An area is a file of this folder and a line here. */
export const areas = {
  mishaps,
  shown,
  editing,
  answers,
  papers,
  pens,
  groups,
  reviews,
  director,
  talk,
  timeline,
  boards,
  onAir,
  life,
  colleague,
  desks,
  windows,
  chats,
  seminar,
  summary,
  updates,
  cloudDocuments,
  sharedComputers,
  publishedResults,
} satisfies Record<string, Area>

/**
 * Follows the record by itself: a new entry such as "pens" becomes a permitted name without a
 * second list. An annotation as Record<string, Area> in place of satisfies would widen this to
 * string.
 */
export type AreaName = keyof typeof areas
