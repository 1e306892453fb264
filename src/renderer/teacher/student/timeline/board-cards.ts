import type { Id } from '@/shared/records/id'
import { CardType, findCard, type BoardEntry, type TimelineCard } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'
import { useStore } from '@/store'
import type { StudentLesson } from '../student-lesson'
import type { CardList, Origin } from './card-list'

export const newBoard = ({
  boardid,
  devwidth = 960,
  devheight = 540,
}: TimelineEntry<'board'>): BoardEntry => ({
  boardid,
  devwidth,
  devheight,
  doubt: false,
  emphasis: false,
  lines: [],
})

/** The builder of blackboard cards. Strokes, clears and autosaves change only the board's entry. */
export function boardCards(list: CardList, { boardMap }: StudentLesson) {
  const { state, dispatch } = useStore()
  /** The board opened last. */
  let boardInfo: BoardEntry | undefined
  /** What the class was shown before the boards. */
  let covered: TimelineCard | undefined

  function coverSlide(): void {
    if (list.showing.value?.type !== CardType.BOARD) covered = list.showing.value
  }

  function change(boardid: Id | undefined, changes: (entry: BoardEntry) => Partial<BoardEntry>): boolean {
    const entry = boardMap.get(String(boardid))
    if (entry) boardMap.set(String(boardid), { ...entry, ...changes(entry) })
    return entry !== undefined
  }

  function setBoardInfo(event: TimelineEntry<'board'>, origin: Origin): void {
    boardInfo = boardMap.get(String(event.boardid)) ?? newBoard(event)
    const { boardid, devwidth, devheight, doubt, emphasis } = boardInfo
    boardMap.set(String(boardid), boardInfo)
    const existing = list.find(CardType.BOARD, boardid)
    // The marks may not have been readable before. The teacher's client tells of a board again if it lost its connection.
    if (existing) return list.update(existing, { doubt, emphasis })
    coverSlide()
    const size = { devwidth, devheight, rate: devwidth / devheight }
    const card = list.append(boardid, {
      type: CardType.BOARD,
      boardid,
      ...size,
      doubt,
      emphasis,
      time: event.dt,
      event,
    })
    if (origin === 'live') dispatch('student/setCannotbeclosedMsg', card)
  }

  /** The teacher has turned to an earlier board, or opened it again. */
  function returnToBoard({ boardid }: TimelineEntry<'board'>, origin: Origin): void {
    const card = list.find(CardType.BOARD, boardid)
    if (!card || origin === 'replay') return
    coverSlide()
    list.showing.value = card
    if (origin === 'live') dispatch('student/setCannotbeclosedMsg', card)
  }

  function closeBoard(): void {
    const board = list.showing.value
    if (board?.type === CardType.BOARD)
      list.showAgain((covered && findCard(state.student.cards, covered.key)) ?? board)
  }

  function setBoardline(stroke: TimelineEntry<'draw'>, origin: Origin): void {
    if (origin === 'replay') return
    const line = { ...stroke, boardid: stroke.boardid ?? boardInfo?.boardid }
    const isKnown = change(line.boardid, ({ lines }) => ({ lines: [...lines, line] }))
    if (isKnown && origin === 'live') dispatch('student/setBoardMsg', line)
  }

  function clearBoard(event: TimelineEntry<'board'>, origin: Origin): void {
    if (origin === 'replay') return
    // The autosaved picture shows what has been wiped.
    change(event.boardid, () => ({ url: undefined, lines: [] }))
    dispatch('student/setBoardMsg', event)
  }

  function setBoardCover({ boardid, url }: TimelineEntry<'board'>, origin: Origin): void {
    if (origin !== 'replay') change(boardid, () => ({ url, lines: [] }))
  }

  return { setBoardInfo, returnToBoard, closeBoard, setBoardline, clearBoard, setBoardCover }
}
