import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useTimers } from '@/renderer/common/use-timers'
import { paintStroke } from '@/renderer/features/board/painter'
import { uploadCanvas } from '@/renderer/features/board/use-canvas-sharing'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useGoBack } from '@/renderer/features/lesson/use-go-back'
import { useSendToStudents } from '@/renderer/features/lesson/use-send-to-students'
import { useShowAnnouncer } from '@/renderer/features/slides/show-announcer'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useToast } from '@/renderer/ui/use-toast'
import type { OutgoingMessage } from '@/shared/lesson-messages'
import type { BoardRecord } from '@/shared/records/board'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { useIntervalFn } from '@vueuse/core'
import { computed, onBeforeUnmount, ref, watch } from 'vue'
import type { SizedStroke, WrittenStroke } from './board-input'
import { addBoard, addStroke, clearBoard, findBoard, isOwn, updateCover } from './board-records'
import type { BoardSurface } from './use-board-surface'

/**
 * While "sending", the page creates the board that the writing waits for, and then closes. It is "closed" by the
 * teacher, or by another page that has opened over it.
 */
type Phase = 'opening' | 'ready' | 'creating' | 'sending' | 'closed'

/** The lesson's boards: which one is shown, and what the class is told about them. */
export function useBoards(surface: BoardSurface) {
  const { state, dispatch } = useStore()
  const { checkin, lessonId, onLeave, send, untilAnswered, whileInLesson } = useLessonSession()
  const { t } = useI18n()
  const toast = useToast()
  const showFailure = useFailureToast()
  const { after } = useTimers()
  const goBack = useGoBack()
  const sendToStudents = useSendToStudents()
  const { announceBoard, showBoard } = useShowAnnouncer()

  const boardId = ref<Id>()
  const activeIndex = computed(() => state.boards.findIndex(board => sameId(board.boardId, boardId.value)))
  /** A stroke was sent since the shown board was entered, or since its last cover. */
  let hasDrawn = false
  let phase: Phase = 'opening'
  const is = (...phases: Phase[]) => phases.includes(phase)
  /** Written before the service has created a board for it. */
  const early = () => (boardId.value ? [] : surface.added())

  const notify = (message: string) => toast({ message, type: 'success', duration: 3000 })

  /** Shows the board that was shown last, or with `requireToCreate` an empty one. */
  function open(requireToCreate: boolean): void {
    dispatch('setBoards', state.boards.filter(isOwn(lessonId.value, checkin.identityId)))
    const last = state.boards.at(-1)
    if (!last) return void createBoard()
    const current = findBoard(state.lesson?.boardId) ?? last
    if (!requireToCreate) return showAgain(current)
    after(350, async () => {
      if (last.hasDrawn) await createBoard()
      if (!boardId.value && !is('closed')) showAgain(last.hasDrawn ? current : last)
    })
  }

  function show(record: BoardRecord): void {
    if (is('opening')) phase = 'ready'
    if (boardId.value) surface.finishStrokes()
    const strokes = early()
    boardId.value = record.boardId
    hasDrawn = false
    void changeLesson({ boardId: record.boardId })
    surface.show(record)
    for (const stroke of strokes) {
      paintStroke(surface.context(), stroke)
      sendStroke(record.boardId, stroke)
    }
  }

  function showAgain(record: BoardRecord): void {
    show(record)
    tellClass()
  }

  /** Small, the board floats over the slides. */
  function tellClass(id = boardId.value): void {
    if (id) showBoard(id, state.boardFull && !is('closed'))
  }
  watch(
    () => state.boardFull,
    () => tellClass(),
  )

  function sendCoords(written: WrittenStroke): void {
    const stroke = { ...written, ...surface.size(), color: surface.color() }
    if (boardId.value) return sendStroke(boardId.value, stroke)
    surface.keep(stroke)
    createMissing()
  }

  function sendStroke(boardid: Id, stroke: SizedStroke): void {
    const message: OutgoingMessage<'touchdata'> = {
      op: 'touchdata',
      lessonid: lessonId.value,
      boardid,
      ...stroke,
      localdt: Date.now(),
    }
    dispatch('setSocketMsg', message)
    hasDrawn = true
    surface.keep(message)
    addStroke(boardid, message)
  }

  /** Skipped while the canvas lacks some of the board: its record still has everything. */
  async function takeCover(): Promise<void> {
    // A stroke that is begun before there is a board goes on when it comes.
    if (!boardId.value) return
    surface.finishStrokes()
    const canvas = surface.completeCanvas()
    if (!canvas) return
    hasDrawn = false
    await updateCover(boardId.value, canvas)
  }

  async function coverIfDrawn(): Promise<void> {
    surface.finishStrokes()
    if (hasDrawn) await takeCover()
  }

  function handleCreate(): void {
    // An empty last board is the one to use.
    if (!is('ready') || (boardId.value && !state.boards.at(-1)?.hasDrawn)) return
    void createBoard()
  }

  async function createBoard(): Promise<void> {
    if (!is('opening', 'ready')) return
    phase = 'creating'
    const create = () => callService('POST', API.teacher.create_board, {}, { timeout: 20_000 })
    let reply = await whileInLesson(create())
    if (is('closed') && early().length === 0) return
    // What was written must not be lost, and nobody is there to try again.
    if (is('closed') && !reply.ok) reply = await untilAnswered(create)
    const closes = is('sending')
    if (!is('closed')) phase = 'ready'
    if (reply.ok) newBoard(reply.data.boardId)
    else showFailure(reply)
    if (closes) handleClosed()
  }

  /** Asks again for a first board that was refused: nothing that is written reaches the class without one. */
  const createMissing = () => void (is('ready') && !boardId.value && createBoard())
  useIntervalFn(createMissing, 10_000)

  function newBoard(id: Id): void {
    // Now that the shown board is left: the teacher may have gone on writing on it.
    void takeCover()
    const { devwidth, devheight } = early()[0] ?? surface.size()
    const size = { devwidth, devheight }
    const now = Date.now()
    const lessonid = lessonId.value
    announceBoard({ lenunit: 1, ...size, boardid: id, localdt: now })
    tellClass(id)
    const record = {
      lessonId: lessonid,
      boardId: id,
      identityId: checkin.identityId,
      ...size,
      coords: [],
      cover: '',
      createtime: now,
      hasDrawn: false,
    }
    addBoard(record)
    if (is('closed')) return early().forEach(stroke => sendStroke(id, stroke))
    show(record)
    notify(t('teacher.newboard'))
  }

  function turn(step: -1 | 1): void {
    const record = state.boards[activeIndex.value + step]
    if (!record) return notify(t(step < 0 ? 'teacher.isFirst' : 'teacher.isEnd'))
    void coverIfDrawn()
    show(record)
    after(500, tellClass)
  }

  function handleClear(): void {
    surface.finishStrokes()
    surface.show()
    if (!boardId.value) return
    send('boardclear', { boardid: boardId.value, localdt: Date.now() })
    clearBoard(boardId.value)
  }

  async function handleSave(): Promise<void> {
    const canvas = boardId.value && (await surface.settledCanvas())
    if (canvas) await sendToStudents(() => uploadCanvas(canvas))
  }

  function handleClosed(): void {
    if (is('sending', 'closed')) return
    surface.finishStrokes()
    if (is('creating') && early().length > 0) {
      phase = 'sending'
      return toast({ message: t('teacher.sending'), duration: 0 })
    }
    close()
    after(1000, goBack)
    tellClass()
  }

  function close(): void {
    surface.finishStrokes()
    if (early().length > 0) createMissing()
    phase = 'closed'
    void coverIfDrawn()
  }

  // The service takes no cover once the lesson has ended.
  onLeave(coverIfDrawn)
  onBeforeUnmount(close)

  return {
    activeIndex,
    open,
    sendCoords,
    takeCover,
    handleCreate,
    handlePrev: () => turn(-1),
    handleNext: () => turn(1),
    handleClear,
    handleSave,
    handleClosed,
  }
}
