import { eventBus } from '@/renderer/common/event-bus'
import { clearCanvas, strokeLine, type Point } from '@/renderer/features/board/painter'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { sameId, type Id } from '@/shared/records/id'
import type { CommentLines, PenPoint, StrokeEntry } from '@/shared/records/pens'
import { useStore } from '@/store'
import { onScopeDispose, ref, watch, type Ref } from 'vue'
import { readStrokeLog } from '../stroke-logs'
import { addComment, readComments, removeLastComment, type PageKey } from './comments'
import { strokesOn, toPixels } from './page-geometry'
import { drawWithColor } from './use-comment-pen'

interface Options {
  uid: () => Id
  penSerials: () => string[]
  isAnswering: () => boolean
  showsComments: () => boolean
  inkWidth: () => number
  /** A page has been read and painted. */
  onLoaded: () => void
}

/** A tap of the pen is a stroke of one point. */
const drawLine = (context: CanvasRenderingContext2D, points: Point[], width: number) =>
  strokeLine(context, 'black', width, points.length === 1 ? [...points, ...points] : points)

/** What is written on one page of a student's answer: the pen's strokes, followed live, and the comments. */
export function useStudentPage(canvas: Readonly<Ref<HTMLCanvasElement | null>>, options: Options) {
  const { state } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const pageSerial = ref('')
  let strokes: Point[][] = []
  let comments: CommentLines[] = []
  /** Counts the loads, so that only the latest one is painted. */
  let loads = 0

  const context = () => canvas.value!.getContext('2d')!
  const keyOf = (page = pageSerial.value): PageKey => ({
    problemId: String(state.device.problemId ?? ''),
    uid: options.uid(),
    penSerial: options.penSerials().at(-1) ?? '',
    pageSerial: page,
  })

  function paint(target: CanvasRenderingContext2D, inkWidth: number): void {
    for (const points of strokes) drawLine(target, points, inkWidth)
    for (const lines of comments)
      drawWithColor(target, { ...lines, lineWidth: Math.max(lines.lineWidth, inkWidth) })
  }

  function restore(): void {
    clearCanvas(context())
    paint(context(), options.inkWidth())
  }

  /** The one written on last while the students answer, with whichever pen, and afterwards the first. */
  function defaultPage(entries: StrokeEntry[]): string {
    const entry = options.isAnswering()
      ? entries.toSorted((one, other) => one.dt - other.dt).at(-1)
      : entries[0]
    return entry?.pageSerial ?? ''
  }

  /** Shows a page, by default `defaultPage`. */
  async function restoreData(wanted?: string): Promise<void> {
    const load = ++loads
    const { problemId } = keyOf()
    const penSerials = options.penSerials()
    const readLogs = async () =>
      problemId ? Promise.all(penSerials.map(pen => readStrokeLog(problemId, pen))) : []
    const page = wanted ?? defaultPage((await readLogs()).flat())
    const saved = page && options.showsComments() ? await readComments(keyOf(page)).catch(() => []) : []
    // Read last, so that no live stroke falls between the reading and the painting.
    const logs = await readLogs()
    if (load !== loads || !canvas.value) return
    pageSerial.value = page
    strokes = logs.flatMap(log => strokesOn(page, log))
    comments = saved
    restore()
    options.onLoaded()
  }

  // Until theirs has been read, another student's writing must not stand under the new name.
  watch(
    () => options.penSerials().join(),
    () => {
      strokes = []
      comments = []
      restore()
    },
  )

  onScopeDispose(
    eventBus.on('DIGITAL_PEN', ({ val }) => {
      const isOwn =
        options.penSerials().includes(val.penSerial) && sameId(val.problemId, state.device.problemId)
      if (!isOwn) return
      if (val.pageSerial !== pageSerial.value) return void restoreData(val.pageSerial)
      const points = toPixels(JSON.parse(val.coordinates) as PenPoint[])
      strokes.push(points)
      drawLine(context(), points, options.inkWidth())
    }),
  )

  async function handleOneStrokeForPenBrush(lines: CommentLines): Promise<void> {
    if (options.isAnswering()) return
    comments.push(lines)
    await addComment(keyOf(), lines).catch(() => toast({ message: t('board.saveFailed'), type: 'error' }))
  }

  async function stepBack(): Promise<void> {
    const load = loads
    const key = keyOf()
    try {
      await removeLastComment(key)
      const left = await readComments(key)
      if (load !== loads || !canvas.value) return
      comments = left
      restore()
    } catch {
      toast({ message: t('board.stepBackFailed'), type: 'error' })
    }
  }

  return {
    pageSerial,
    points: () => strokes.flat(),
    paint,
    restore,
    restoreData,
    handleOneStrokeForPenBrush,
    stepBack,
  }
}
