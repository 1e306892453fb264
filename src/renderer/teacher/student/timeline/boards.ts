import type { BoardEntry } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'

/** What is on each blackboard, by its id. */
export function boardsOf(entries: Iterable<TimelineEntry>): Map<string, BoardEntry> {
  const boards = new Map<string, BoardEntry>()
  let opened = ''
  for (const entry of entries) {
    if (entry.type !== 'board' && entry.type !== 'draw') continue
    const id = String(entry.boardid ?? opened)
    const board = boards.get(id) ?? { lines: [] }
    if (entry.type === 'draw') board.lines.push(entry)
    else if (entry.action === 'new') opened = id
    else if (entry.action === 'clear') Object.assign(board, { url: undefined, lines: [] })
    // The saved picture stands for strokes that the timeline no longer has. It can be older than those that it has.
    else if (entry.action === 'autosave' && board.lines.length === 0) board.url = entry.url
    boards.set(id, board)
  }
  return boards
}
