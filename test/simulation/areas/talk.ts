import type { Area } from '../story/area'
import { danmu } from './talk/danmu'
import { posts } from './talk/posts'
import { rollCall } from './talk/roll-call'

const parts: Area[] = [danmu, posts, rollCall]

/** What the class says, and who is called. */
export const talk: Area = {
  actions: parts.flatMap(({ actions }) => actions),
  rules: parts.flatMap(({ rules }) => rules),
}
