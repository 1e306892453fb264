/*
 * Keeps the undo steps as rows in IndexedDB, and the position among them as a cursor and a length
 * in the store. Adding a step captures the slides at the moment of the call, though the row is
 * written later, when its turn comes. initSnapshotDatabase has to come first, since it clears the
 * rows left by an earlier opening.
 */
import type { DirectorSlide } from '@/shared/records/director'
import { useStore } from '@/store'
import { cloneFnJSON } from '@vueuse/core'
import { Dexie, type EntityTable } from 'dexie'
import type { WorkingSlides } from './working-slides'

interface Snapshot {
  id: number
  /** The slide to show when it is restored. */
  index: number
  slides: DirectorSlide[]
}

const snapshotLimit = 20

const database = new Dexie('SnapshotDatabase') as Dexie & { snapshots: EntityTable<Snapshot, 'id'> }
database.version(1).stores({ snapshots: '++id' })
const { snapshots } = database

/** The undo history of one opening of the editor: full copies of the slide list. Its steps run in turn. */
export class SnapshotManager {
  private readonly store = useStore()
  private queue = Promise.resolve()
  private isClosed = false

  constructor(private readonly slides: WorkingSlides) {}

  initSnapshotDatabase(): Promise<void> {
    const first = this.capture()
    return this.inTurn(async () => {
      await database.transaction('rw', snapshots, async () => {
        await snapshots.clear()
        await snapshots.add(first)
      })
      this.setCursor(0, 1)
    })
  }

  addSnapshot(): Promise<void> {
    const snapshot = this.capture()
    return this.inTurn(async () => {
      const cursor = this.store.state.director.snapshot.snapshotCursor
      const length = await database.transaction('rw', snapshots, async () => {
        const keys = await snapshots.toCollection().primaryKeys()
        // Drops the undone steps, then keeps the newest 19 to leave room for this one. With 5 rows
        // and the cursor at 3, four stay and the length becomes 5; with 20 rows and the cursor at
        // 19, the oldest goes.
        const kept = keys.slice(0, cursor + 1).slice(1 - snapshotLimit)
        await snapshots.add(snapshot)
        // Undoing this change returns to the slide on which it was made.
        if (kept.length) await snapshots.update(kept.at(-1)!, { index: snapshot.index })
        // `keys` was read before the new row was added, so that row is not deleted here.
        await snapshots.bulkDelete(keys.filter(key => !kept.includes(key)))
        return kept.length + 1
      })
      this.setCursor(length - 1, length)
    })
  }

  /** `onRestored` runs right after the slides were put back. */
  unDo(onRestored: () => void): Promise<void> {
    return this.inTurn(async () => {
      const { snapshotCursor, snapshotLength } = this.store.state.director.snapshot
      if (snapshotCursor <= 0) return
      // The cursor is a position in key order, not an id, as the ids do not start again at 0.
      const snapshot = await snapshots.offset(snapshotCursor - 1).first()
      // The editor may have closed during the read, and the store may then hold another scheme.
      if (this.isClosed) return
      if (!snapshot?.slides) return console.log('unDo no slides')
      this.slides.setSlides(snapshot.slides, snapshot.index)
      this.setCursor(snapshotCursor - 1, snapshotLength)
      onRestored()
    })
  }

  /** Drops the steps that have not run yet. */
  close(): void {
    this.isClosed = true
  }

  private capture(): Omit<Snapshot, 'id'> {
    return { index: this.store.state.director.slideIndex, slides: cloneFnJSON(this.slides.list()) }
  }

  private setCursor(snapshotCursor: number, snapshotLength: number): void {
    this.store.dispatch('director/setSnapshot', { snapshotCursor, snapshotLength })
  }

  private inTurn(step: () => Promise<void>): Promise<void> {
    // A failed step is logged and the promise still resolves, so the steps after it run.
    this.queue = this.queue
      .then(() => (this.isClosed ? undefined : step()))
      .catch(error => console.error('undo history:', error))
    return this.queue
  }
}
