import { useStore } from '@/store'
import { useDebounceFn, useThrottleFn } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { SnapshotManager } from './snapshot-manager'
import type { WorkingSlides } from './working-slides'

/** The editor's undo handle. It does nothing until `initSnapshotDatabase` is called. */
export function useSnapshot(slides: WorkingSlides) {
  let manager: SnapshotManager | undefined
  /** Clearing a frame, renaming a slide and the like ask for no snapshot of their own. */
  let hasUnrecordedEdit = false
  useStore().dispatch('director/setSnapshot', { snapshotCursor: -1, snapshotLength: 0 })

  slides.onEdit(() => (hasUnrecordedEdit = true))

  function initSnapshotDatabase(): void {
    manager = new SnapshotManager(slides)
    hasUnrecordedEdit = false
    void manager.initSnapshotDatabase()
  }

  function record(): void {
    slides.flush()
    hasUnrecordedEdit = false
    void manager?.addSnapshot()
  }

  const recordSoon = useDebounceFn(record, 500)

  /** Makes what was edited so far a step, so that the next edit can be undone alone. */
  function recordEdits(): void {
    slides.flush()
    recordSoon.cancel()
    if (hasUnrecordedEdit) record()
  }

  function undo(): void {
    if (!manager) return
    // A text ignores changes from outside while it has the caret.
    document.querySelector<HTMLElement>('[contenteditable]:focus')?.blur()
    // There is no redo, so the step back must not take the edit before the last one with it.
    recordEdits()
    void manager.unDo(() => (hasUnrecordedEdit = false))
  }

  onScopeDispose(() => {
    recordSoon.cancel()
    manager?.close()
    manager = undefined
  })

  return {
    initSnapshotDatabase,
    /** Makes the present state a step of the history. Calls that follow each other closely make one step. */
    addSnapshot(): void {
      if (manager) void recordSoon()
    },
    recordEdits,
    undo: useThrottleFn(undo, 100, false),
  }
}
