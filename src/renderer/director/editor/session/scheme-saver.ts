import { API } from '@/renderer/common/api'
import { callService, type CallFailure } from '@/renderer/common/call-service'
import type { DirectorProgram, DirectorSlide } from '@/shared/records/director'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { useDebounceFn } from '@vueuse/core'
import { onScopeDispose, watch } from 'vue'
import { pendingSaves, trackSave } from '../../common/pending-save'
import { contentOf, type UnsavedCopy } from './unsaved-scheme'
import type { WorkingSlides } from './working-slides'

const autosaveDelay = 10_000
const copyDelay = 1000

interface SaveReports {
  onSaved(autoSave: boolean): void
  onFailed(willRetry: boolean): void
}

/** What set a full save off. Whoever asks for a pending save reports its failure. */
type SaveCause = 'teacher' | 'autosave' | 'pending'

/**
 * Keeps the service's copy of the scheme up to date. The calls go out one after the other, since a full save that
 * overtook an added slide would delete it.
 */
export function useSchemeSaver(slides: WorkingSlides, { onSaved, onFailed }: SaveReports) {
  const { state } = useStore()
  /** Held here for the last save, when the store may have moved on to another scheme. */
  let program: DirectorProgram | undefined
  let serviceIds = new Set<string>()
  let isDirty = false
  /** The content that the service has, as far as this editor knows. */
  let base = ''
  let copy: UnsavedCopy | undefined
  let isOpen = true
  /** Retries that fail again are not reported again. */
  let isRetrying = false
  /** A save of the scheme's last opening may still be under way, and must not arrive after one of this one. */
  let queue = pendingSaves()

  watch(
    () => state.director.program,
    changed => {
      if (changed && changed.liveCasterId === program?.liveCasterId) program = changed
    },
    { flush: 'sync' },
  )

  function inTurn(call: (program: DirectorProgram) => Promise<boolean>): Promise<boolean> {
    // Nothing can be unsaved before the scheme has loaded.
    const result = queue.then(async () => {
      const isDone = program ? await call(program) : true
      if (isDone && !isDirty) base = contentOf(slides.list())
      return isDone
    })
    queue = Promise.allSettled([result])
    trackSave(result)
    return result
  }

  const idsOf = (list: DirectorSlide[]) => list.flatMap(({ id }) => id ?? [])

  /** Built-in slides, and deleted ones that an undo brought back, get their ids from a full save. */
  const hasNewSlides = () => slides.list().some(({ id }) => !serviceIds.has(String(id)))

  async function adoptIds({ liveCasterId }: DirectorProgram): Promise<void> {
    const { data } = await callService('GET', API.director.get_program_detail, { liveCasterId })
    if (!data) return
    const ids = idsOf(data.slides)
    serviceIds = new Set(ids.map(String))
    slides.adoptIds(ids)
  }

  function handleFailure(failure: CallFailure, cause: SaveCause): void {
    isDirty = true
    console.error(cause === 'teacher' ? 'update program fail,' : '更新方案 error:', failure)
    // An expired sign-in has a dialog of its own.
    if (!isOpen || failure.reason === 'signed-out') return
    const willRetry = failure.isNetworkError
    if (cause === 'teacher' || (cause === 'autosave' && !isRetrying)) onFailed(willRetry)
    isRetrying = willRetry
    if (willRetry) void autosave()
  }

  async function postAll(program: DirectorProgram, cause: SaveCause): Promise<boolean> {
    slides.flush()
    autosave.cancel()
    isDirty = false
    const needsIds = hasNewSlides()
    const sent = slides.list()
    // The client may quit before an answer comes.
    void copy?.keep(sent, base)
    const reply = await callService('POST', API.director.update_program, {
      ...program,
      slides: sent,
      updateType: 'all',
    })
    if (!reply.ok) {
      handleFailure(reply, cause)
      return false
    }
    isRetrying = false
    if (!isDirty) await copy?.remove()
    if (isOpen) onSaved(cause !== 'teacher')
    // The service has dropped the slides that were not sent.
    serviceIds = new Set(idsOf(sent).flatMap(id => (serviceIds.has(String(id)) ? String(id) : [])))
    if (needsIds) await adoptIds(program)
    return true
  }

  const autosave = useDebounceFn(() => void inTurn(program => postAll(program, 'autosave')), autosaveDelay)

  const keepCopy = async () => (isDirty ? copy?.keep(slides.list(), base) : undefined)
  const keepCopySoon = useDebounceFn(keepCopy, copyDelay, { maxWait: 5 * copyDelay })

  function noteEdit(): void {
    isDirty = true
    void keepCopySoon()
    if (isOpen) void autosave()
  }
  slides.onEdit(noteEdit)

  /** Saves only if something is unsaved. False if that failed. */
  function savePending(): Promise<boolean> {
    slides.flush()
    return inTurn(async program => !isDirty || postAll(program, 'pending'))
  }

  onScopeDispose(() => {
    isOpen = false
    autosave.cancel()
    void savePending()
    trackSave(keepCopy())
  })

  /**
   * Runs a call that names slides by id or position, once the service knows all slides. If it fails, the service may have
   * acted all the same, and a full save brings it back to what the teacher sees.
   */
  function changeList(call: (program: DirectorProgram) => Promise<boolean>): Promise<boolean> {
    return inTurn(async program => {
      if (hasNewSlides()) await postAll(program, 'teacher')
      if (hasNewSlides()) return false
      const isDone = await call(program)
      if (!isDone) noteEdit()
      return isDone
    })
  }

  /** Sends some slides, which the service merges by id. */
  function saveSlides(choose: (list: DirectorSlide[]) => DirectorSlide[]): Promise<boolean> {
    return inTurn(async program => {
      if (hasNewSlides()) return postAll(program, 'teacher')
      const reply = await callService('POST', API.director.update_program, {
        ...program,
        slides: choose(slides.list()),
      })
      if (!reply.ok) handleFailure(reply, 'teacher')
      else if (isOpen) onSaved(false)
      return reply.ok
    })
  }

  return {
    /** Takes the scheme as the service has it. */
    load(loaded: DirectorProgram): void {
      program = loaded
      base = contentOf(loaded.slides)
      serviceIds = new Set(idsOf(loaded.slides).map(String))
    },
    /** From now on this copy holds what is unsaved. */
    keepIn(localCopy: UnsavedCopy): void {
      copy = localCopy
      void keepCopySoon()
    },
    /** The service has issued this id to an added slide. */
    noteSlideId: (id: Id) => void serviceIds.add(String(id)),
    /** The service has deleted this slide, or may have. */
    forgetSlideId: (id: Id) => void serviceIds.delete(String(id)),
    saveNow: () => inTurn(program => postAll(program, 'teacher')),
    savePending,
    saveSlides,
    changeList,
  }
}

export type SchemeSaver = ReturnType<typeof useSchemeSaver>
