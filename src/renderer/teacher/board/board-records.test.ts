// @vitest-environment jsdom
import { callService } from '@/renderer/common/call-service'
import { uploadCapture } from '@/renderer/features/board/use-canvas-sharing'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it, vi } from 'vitest'
import { addBoard, addStroke, clearBoard, findBoard, updateCover } from './board-records'

// The reply is a success, and the calls are counted to see how many covers were reported to the
// service.
vi.mock('@/renderer/common/call-service', () => ({ callService: vi.fn(async () => ({ ok: true })) }))
vi.mock('@/renderer/features/board/use-canvas-sharing', () => ({ uploadCapture: vi.fn() }))
vi.mock('./board-storage', () => ({ saveBoard: vi.fn(), saveStroke: vi.fn() }))

/**
 * The board functions call `useStore`, so the store is connected before the first case runs.
 */
const { dispatch } = await connectStore(inMemoryPage(createMasterStore()).bridge)

// A name is a stroke's colour after `draw`, and the picture and its upload after `capture`. In the
// fourth row the second capture holds a and b and finishes first, which leaves c; the first upload
// is then older than the applied revision and is dropped.
it.each([
  { steps: 'draw:a capture:1 draw:b done:1', cover: '1', strokes: 'b', saved: 1 },
  { steps: 'draw:a capture:1 fail:1', cover: '', strokes: 'a', saved: 0 },
  { steps: 'draw:a capture:1 clear draw:b done:1', cover: '', strokes: 'b', saved: 0 },
  { steps: 'draw:a capture:1 draw:b capture:2 done:2 draw:c done:1', cover: '2', strokes: 'c', saved: 1 },
  { steps: 'draw:a capture:1 draw:b capture:2 done:1 fail:2', cover: '1', strokes: 'b', saved: 1 },
])(
  '$steps leaves the cover "$cover" and the strokes "$strokes"',
  async ({ steps, cover, strokes, saved }) => {
    // The mock is shared by the cases, so its count starts anew. Revisions run on, which makes
    // every new capture newer than what an earlier case applied to board 7.
    vi.mocked(callService).mockClear()
    dispatch('setBoards', [])
    addBoard({
      lessonId: 1,
      boardId: 7,
      devwidth: 8,
      devheight: 6,
      coords: [],
      cover: '',
      createtime: 0,
      hasDrawn: false,
    })
    const uploads = new Map<string, (succeeds: boolean) => Promise<void>>()

    for (const [step, name = ''] of steps.split(' ').map(word => word.split(':'))) {
      if (step === 'draw') addStroke(7, { action: 'write', coords: [], color: name })
      else if (step === 'clear') clearBoard(7)
      else if (step !== 'capture') await uploads.get(name)!(step === 'done')
      else {
        // A promise's executor runs at once, so `settle` is set before `updateCover` asks for the
        // upload.
        let settle: (succeeds: boolean) => void
        vi.mocked(uploadCapture).mockReturnValueOnce(
          new Promise(
            (resolve, reject) => (settle = succeeds => (succeeds ? resolve('url') : reject(new Error()))),
          ),
        )
        const update = updateCover(7, { toDataURL: () => name } as HTMLCanvasElement)
        // Returning `update` lets the loop wait until the record has been changed, or left alone
        // after a failure.
        uploads.set(name, succeeds => (settle(succeeds), update))
      }
    }

    const record = findBoard(7)!
    expect([record.cover, record.coords.map(({ color }) => color).join('')]).toEqual([cover, strokes])
    expect(callService).toHaveBeenCalledTimes(saved)
  },
)
