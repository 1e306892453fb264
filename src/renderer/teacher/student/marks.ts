import type { LessonTags, TagRecord } from '@/shared/endpoints/presentations'
import type { Id } from '@/shared/records/id'

export const TagType = { doubt: 0, collect: 1 } as const
export type TagType = TagRecord['type']

/** Names the student's mark on a slide (`objType` 0) or a board (1). */
export const markKey = ({ objType, type, objId }: Pick<TagRecord, 'objType' | 'type' | 'objId'>) =>
  `${objType} ${type} ${objId}`

export const isMarked = (marks: Set<string>, objType: 0 | 1, type: TagType, objId: Id = '') =>
  marks.has(markKey({ objType, type, objId }))

const lists = [
  { list: 'doubtSlideList', objType: 0, type: TagType.doubt },
  { list: 'collectSlideList', objType: 0, type: TagType.collect },
  { list: 'doubtFileSharingList', objType: 1, type: TagType.doubt },
  { list: 'collectFileSharingList', objType: 1, type: TagType.collect },
] as const

/** The keys of all marks that the service has. */
export const markKeysOf = (tags: Partial<LessonTags> = {}): string[] =>
  lists.flatMap(({ list, ...mark }) => (tags[list] ?? []).map(objId => markKey({ ...mark, objId })))
