/*
 * Takes one library problem at a time from a click to the add-in's answer. The problem is rendered
 * through `copied`, pictured, parsed to JSON and sent as a store message; the answer comes back
 * through the store subscription. `waitingTips` is both the overlay text and the busy flag, while
 * `stopWaiting` is set only as long as an answer is awaited. Success, refusal and timeout all end
 * in `finish`, whereas an exception clears the text at once.
 */
import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import type { FromMacAddin } from '@/shared/addin-messages'
import type { LibraryEntry, LibraryProblem } from '@/shared/records/exercise'
import { useStore } from '@/store'
import { nextTick, onScopeDispose, ref, shallowRef, type Ref } from 'vue'
import { LibraryProblemParser, type ProblemPictures } from './library-problem-parser'

const answerTimeout = 60_000

/** 0: the library was opened; 2: a problem was inserted; 3: one of a bought collection was inserted. */
export function handleReportLibraryUse(operate_type: 0 | 2 | 3): void {
  void callService('POST', API.exerciseLib.record_library_use, { is_ppt: false, operate_type })
}

/** Inserts a problem into the presentation. `copy` is the component that shows `copied`. */
export function useInsertion(copy: Readonly<Ref<{ takePictures(): Promise<ProblemPictures> } | null>>) {
  const { t } = useI18n()
  const { dispatch, subscribe } = useStore()
  const { after } = useTimers()

  /** What the overlay says; empty while nothing is being inserted. */
  const waitingTips = ref('')
  const copied = shallowRef<LibraryProblem>()
  let stopWaiting: (() => void) | undefined

  async function handleInsertProblem({ problem_id, content }: LibraryEntry): Promise<void> {
    // The text stays for 2 s after `finish`, so a new insertion is refused during that time too.
    if (waitingTips.value) return
    handleReportLibraryUse(content.source === 'xuekewang' ? 3 : 2)
    waitingTips.value = t('addin.analysingquestions')
    try {
      copied.value = content
      // Vue renders `copied` only on the next tick; before that there would be nothing of this
      // problem to picture.
      await nextTick()
      const parser = new LibraryProblemParser(problem_id, await copy.value!.takePictures())
      const problem = JSON.stringify(await parser.getParseResult(content))
      waitingTips.value = t('addin.insertingquestions')
      // Without the link the message would be dropped, and no answer would come.
      if (!(await bridge.invoke('is-mac-addin-linked'))) return finish(false)
      // Started before the message goes out, because `handleInsetResult` ignores an answer while
      // `stopWaiting` is unset.
      stopWaiting = after(answerTimeout, () => finish(false))
      dispatch('sendMacAddinMsg', { op: 'insertprob', opid: Date.now(), problem, from: 3 })
    } catch (error) {
      console.error('Inserting the problem failed:', error)
      waitingTips.value = ''
      void bridge.invoke('delete-exercise-files')
    } finally {
      copied.value = undefined
    }
  }

  function finish(isInserted: boolean): void {
    // Without this the timer would still fire after an early answer and report a failure over the
    // success.
    stopWaiting?.()
    stopWaiting = undefined
    waitingTips.value = t(isInserted ? 'addin.insertsuccessfully' : 'addin.insertfailed')
    void bridge.invoke('delete-exercise-files')
    after(2000, () => (waitingTips.value = ''))
  }

  function handleInsetResult({ code, slideid }: FromMacAddin<'insertprobresult'>): void {
    // Drops an answer that comes after the timeout, or a second one, since `finish` has cleared
    // `stopWaiting`.
    if (!stopWaiting) return
    // A `code` of 0 or none means success; with any other, the library stays open.
    finish(!code)
    if (code) return
    if (slideid !== undefined) dispatch('sendMacAddinMsg', { op: 'editproblem', slideid })
    bridge.send('close-problib')
  }

  onScopeDispose(
    subscribe(({ type, payload }) => {
      if (type === 'setMacAddinMsg' && payload?.op === 'insertprobresult') handleInsetResult(payload)
    }),
  )

  return { waitingTips, copied, handleInsertProblem }
}
