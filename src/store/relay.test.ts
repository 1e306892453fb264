/*
 * Runs a master store and several page stores in one process and checks that they stay in step. A
 * page's shared change goes to the master, which applies it and sends the mutation to each joined
 * page, so the order in the master is the order everywhere. Changes that are not shared stay in
 * the page. Because delivery is asynchronous, most tests dispatch, wait for `settled` and then
 * compare the copies.
 */
import { LessonType } from '@/shared/constants'
import { expect, it, vi } from 'vitest'
import { inMemoryPage } from './in-memory'
import { createMasterStore, type StorePage } from './master'
import { joinStore, type PageStore } from './page'

/**
 * A timer runs after the promise callbacks already queued, which gives messages under way time to
 * arrive.
 */
const settled = () => new Promise(resolve => setTimeout(resolve))

async function masterWithPages(count: number) {
  const master = createMasterStore()
  const windows = Array.from({ length: count }, (_, index) => inMemoryPage(master, index + 1))
  const stores = await Promise.all(windows.map(window => joinStore(window.bridge)))
  return { master, windows, stores }
}

it('shares a listed change with every process, and shows it only when it has come back', async () => {
  const { master, stores } = await masterWithPages(2)
  stores[0]!.dispatch('setNormalSet', { lang: 'en' })
  // Read before anything is awaited: the page must not apply a shared change on its own, or it
  // could show an order that differs from the master's.
  expect(stores[0]!.state.normalSet.lang).toBe('')
  await settled()
  for (const { state } of [...stores, master]) {
    // `screenshotShortcuts` was not in the payload, so it shows that the other settings are kept.
    expect(state.normalSet).toMatchObject({ lang: 'en', screenshotShortcuts: true })
  }
})

it('keeps any other change in the page that made it', async () => {
  const { master, stores } = await masterWithPages(2)
  stores[0]!.dispatch('setVisibleLesson', true)
  expect(stores[0]!.state.visibleLesson).toBe(true)
  // Even when such a change is handed to the master directly, `forward` drops it, because its type
  // is not among the shared ones.
  master.forward({ type: 'setVisibleLesson', payload: true })
  await settled()
  for (const { state } of [stores[1]!, master]) expect(state.visibleLesson).toBe(false)
})

it('sends what a page took out of its reactive state', async () => {
  const { master, stores } = await masterWithPages(1)
  const { state, dispatch } = stores[0]!
  dispatch('setCollection', { id: 7, Width: 1, Height: 1, Slides: [] })
  // The spread copies only the top level; nested values are still Vue's reactive proxies. The
  // slide list below contains such proxies too.
  dispatch('setMeeting', { ...state.meeting, audio: true })
  dispatch('director/setSlides', [{ index: 1, title: 'guests', shapes: [] }])
  await settled()
  dispatch('director/setSlides', [...state.director.slides, state.director.slides[0]!])
  await settled()
  expect(master.state).toMatchObject({ meeting: { audio: true }, director: { slides: [{}, { index: 1 }] } })
})

it('merges what two pages change at the same moment', async () => {
  const { master, stores } = await masterWithPages(2)
  const [one, other] = stores as [PageStore, PageStore]
  const [opened, closed] = [1, 2].map(openTime => ({ name: '', path: `/${openTime}.pptx`, openTime }))
  master.dispatch('setLesson', { lessonId: 1, lessonid: 1 })
  // The list starts with only the closed presentation, which is also the current one. One page
  // then adds `/1.pptx` while the other removes `/2.pptx`; if either sent back a whole list, the
  // other's change would be lost.
  master.dispatch('setAllPresentation', { currPath: closed!.path, list: [closed!] })
  await settled()
  one.dispatch('changeLesson', { si: 4 })
  other.dispatch('changeLesson', { type: LessonType.INTERACTIVE })
  one.dispatch('changeOpenPresentations', { opened })
  other.dispatch('changeOpenPresentations', { closed: closed!.path })
  await settled()
  for (const { state } of [...stores, master]) {
    expect(state.lesson).toEqual({ lessonId: 1, lessonid: 1, id: 1, si: 4, type: LessonType.INTERACTIVE })
    expect(state.allPresentation).toEqual({ currPath: '', list: [opened] })
  }
})

it('refuses a direct commit in a page', async () => {
  const { stores } = await masterWithPages(1)
  expect(() => stores[0]!.commit('setMessage' as never)).toThrow('dispatch')
})

it("ends a lesson everywhere with both changes in order, and stamps an emoji's time once", async () => {
  const { master, stores } = await masterWithPages(2)
  const heard: string[] = []
  stores[1]!.subscribe(({ type }) => heard.push(type))
  stores[0]!.dispatch('resetEndLesson')
  await settled()
  // The second page hears both mutations of the one action, in the order the master made them.
  expect(heard).toEqual(['resetEndLesson', 'reset'])

  // Only the first reading of the clock gives 1000. If each copy took the time for itself, some
  // would hold 2000.
  vi.spyOn(Date, 'now').mockReturnValueOnce(1000).mockReturnValue(2000)
  master.dispatch('setEmoji', { slideid: 1, emoji: 2, count: 3 })
  await settled()
  vi.restoreAllMocks()
  for (const { state } of [...stores, master]) expect(state.emoji?.dt).toBe(1000)
})

it('brings 1,000 changes in one order to four pages, to one that opens and one that reloads meanwhile', async () => {
  const { master, windows, stores } = await masterWithPages(4)
  const late = inMemoryPage(master, 5)
  const joining = []
  for (let count = 0; count < 1000; count++) {
    // The four pages and the master take turns, so with `count` 0 to 4 each of them makes one
    // change.
    const from = [...stores, master][count % 5]!
    from.dispatch('setDanmu', { danmuid: count })
    // Not awaited, so that changes go on while the page joins: it must get each of them either in
    // the first state or as a later mutation.
    if (count === 400) joining.push(joinStore(late.bridge))
    if (count === 600) {
      windows[3]!.reload()
      joining.push(joinStore(windows[3]!.bridge))
    }
    if (count % 50 === 0) await settled()
  }
  // The store from before the reload is replaced by the late page's store and the reloaded page's
  // new one, so five are compared.
  stores.splice(3, 1, ...(await Promise.all(joining)))
  await settled()

  const order = master.state.danmus.map(({ danmuid }) => danmuid)
  // No change was lost, including those made through the old store after its page reloaded.
  expect(new Set(order).size).toBe(1000)
  for (const { state } of stores) expect(state.danmus.map(({ danmuid }) => danmuid)).toEqual(order)
})

it('notifies pages in id order, continuing after one that fails and skipping one that has closed', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  const master = createMasterStore()
  const told: number[] = []
  const closers = new Map<number, () => void>()
  const page = (id: number): StorePage => ({
    id,
    send: (_channel, notice) => {
      // Joining sends the whole state first; only the mutations are counted here.
      if ('state' in notice) return
      told.push(id)
      if (id === 2) throw new Error('the page has crashed')
    },
    once: (_event, close) => closers.set(id, close),
  })
  // The second 9 is sent the state again but is not added twice, so a change still reaches it
  // once.
  for (const id of [10, 2, 9, 9]) master.join(page(id))
  master.dispatch('setIsWin7', true)
  closers.get(9)!()
  master.dispatch('setIsWin7', false)
  // The first change goes to 2, 9 and 10, the second to 2 and 10. Page 2 is recorded before it
  // throws, both times, hence the two errors.
  expect(told).toEqual([2, 9, 10, 2, 10])
  expect(error).toHaveBeenCalledTimes(2)
  error.mockRestore()
})

it('refuses a direct write to the state of a page, and logs it in developer builds', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { state, dispatch } = (await masterWithPages(1)).stores[0]!
  dispatch('setVisibleLesson', true)
  dispatch('setLesson', { lessonId: 7 })
  await settled()
  expect(log).not.toHaveBeenCalled()
  // @ts-expect-error the state is read-only at any depth
  state.lesson!.lessonId = 8
  // The watcher's trigger hook runs during the write itself, so nothing has to be awaited before
  // the log is checked.
  expect(String(log.mock.lastCall)).toContain('"lessonId" was written directly')
  log.mockRestore()
})
