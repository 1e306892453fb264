import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { DirectorProgram, DirectorSlide } from '@/shared/records/director'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { useDebounceFn } from '@vueuse/core'
import { onScopeDispose, watch } from 'vue'
import { trackSave } from '../../common/pending-save'
import type { WorkingSlides } from './working-slides'

const autosaveDelay = 10_000

/**
 * Keeps the service's copy of the scheme up to date. The calls go out one after the other, since a full save that
 * overtook an added slide would delete it.
 */
export function useSchemeSaver(slides: WorkingSlides, showTip: (autoSave: boolean) => void) {
  const { state } = useStore()
  /** Held here for the last save, when the store may have moved on to another scheme. */
  let program: DirectorProgram | undefined
  let serviceIds = new Set<string>()
  let isDirty = false
  let isOpen = true
  let queue: Promise<unknown> = Promise.resolve()

  watch(
    () => state.director.program,
    changed => {
      if (changed && changed.liveCasterId === program?.liveCasterId) program = changed
    },
    { flush: 'sync' },
  )

  function inTurn(call: (program: DirectorProgram) => Promise<boolean>): Promise<boolean> {
    const result = queue.then(() => (program ? call(program) : false))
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

  async function postAll(program: DirectorProgram, autoSave: boolean): Promise<boolean> {
    slides.flush()
    autosave.cancel()
    isDirty = false
    const needsIds = hasNewSlides()
    const sent = slides.list()
    const reply = await callService('POST', API.director.update_program, {
      ...program,
      slides: sent,
      updateType: 'all',
    })
    if (!reply.ok) {
      isDirty = true
      console.error(autoSave ? '更新方案 error:' : 'update program fail,', reply)
      return false
    }
    if (isOpen) showTip(autoSave)
    // The service has dropped the slides that were not sent.
    serviceIds = new Set(idsOf(sent).flatMap(id => (serviceIds.has(String(id)) ? String(id) : [])))
    if (needsIds) await adoptIds(program)
    return true
  }

  const autosave = useDebounceFn(() => void inTurn(program => postAll(program, true)), autosaveDelay)

  slides.onEdit(() => {
    isDirty = true
    void autosave()
  })

  /** Saves only if something is unsaved. False if that failed. */
  function savePending(): Promise<boolean> {
    slides.flush()
    return inTurn(async program => !isDirty || postAll(program, true))
  }

  onScopeDispose(() => {
    isOpen = false
    autosave.cancel()
    void savePending()
  })

  /** Runs a call that names slides by id or position, once the service knows all slides. */
  function changeList(call: (program: DirectorProgram) => Promise<boolean>): Promise<boolean> {
    return inTurn(async program => {
      if (hasNewSlides()) await postAll(program, true)
      return !hasNewSlides() && call(program)
    })
  }

  /** Sends some slides, which the service merges by id. */
  function saveSlides(choose: (list: DirectorSlide[]) => DirectorSlide[]): Promise<boolean> {
    return inTurn(async program => {
      if (hasNewSlides()) return postAll(program, false)
      const reply = await callService('POST', API.director.update_program, {
        ...program,
        slides: choose(slides.list()),
      })
      if (!reply.ok) console.error('update program fail,', reply)
      else if (isOpen) showTip(false)
      return reply.ok
    })
  }

  return {
    /** Takes the scheme as the service has it. */
    load(loaded: DirectorProgram): void {
      program = loaded
      serviceIds = new Set(idsOf(loaded.slides).map(String))
    },
    /** The service has issued this id to an added slide. */
    noteSlideId: (id: Id) => void serviceIds.add(String(id)),
    /** The service has deleted this slide. */
    forgetSlideId: (id: Id) => void serviceIds.delete(String(id)),
    saveNow: () => inTurn(program => postAll(program, false)),
    savePending,
    saveSlides,
    changeList,
  }
}

export type SchemeSaver = ReturnType<typeof useSchemeSaver>
