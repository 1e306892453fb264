/**
 * Keeps the store's list of slides equal to the presentation that shows on macOS, and has each slide exported and
 * stored. The add-in names slides by position, which holds only while both lists are in the same order: from the first
 * sign of a change until the new order is known, its pictures are ignored, and asked for again afterwards.
 */
import type { FromMacAddin } from '@/shared/addin-messages'
import { AddinStatusMap, SlideStatus } from '@/shared/constants'
import {
  numberSlides,
  type AddinSlide,
  type AddinSlideKey,
  type AddinState,
  type MacPresentation,
  type MacSlide,
} from '@/shared/records/addin'
import { sameId, type Id } from '@/shared/records/id'
import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { lumo } from '../lumo'
import type { AddinImageUploader } from './image-uploader'
import { isLinked } from './link'
import { exportedFile } from './places'
import { powerPointScript } from './power-point-script'
import { toWindows } from './to-windows'

/** The class gets the presentation together with the pictures that are stored by then. */
const creationDelay = 9000
const lastPictureDelay = 3000
/** After this long without an answer, the add-in is asked again. */
const answerTimeout = 30_000

let qiniuUploader: AddinImageUploader | undefined
/** The running uploads by the slide's `pptSlideId`. A slide that changes meanwhile gives up its upload. */
const uploads = new Map<string, Promise<void>>()
/** Slides that the add-in could not export, by `pptSlideId`. */
const failed = new Set<string>()
/** Every picture of the lesson, also those that a later one has replaced. */
const pictures = new Set<string>()
/** The presentation whose show has begun, as it was then. */
let shown: MacPresentation | undefined
/** PowerPoint's full name of it. Empty if that is unknown. */
let shownName = ''
/** The names of all that were open when that name was last known to be right. */
let openNames: string[] = []
/** The lists of the lesson's other presentations, by `deck`. */
const lists = new Map<string, Pick<AddinState, 'pageSetup' | 'slides'>>()
let creationTimer: NodeJS.Timeout | undefined
let exportTimer: NodeJS.Timeout | undefined
let retryTimer: NodeJS.Timeout | undefined
/** Set while the order of the slides is uncertain. */
let changeTimer: NodeJS.Timeout | undefined
/** The number of the slide that the add-in was last asked about. */
let checked = 0

const slidesNow = (): AddinSlide[] => lumo.store.state.addin.slides ?? []
const keyOf = ({ pptSlideId }: AddinSlide) => String(pptSlideId)

/**
 * The add-in answers for the active presentation, so it is asked only while that is the one that shows. What is edited in
 * another is found when that is shown again.
 */
const ask = (macro: string, parameters?: number[]) => powerPointScript.macro(macro, parameters, shownName)

export const slideMessages = {
  showpresasync: ({ presentation }: FromMacAddin<'showpresasync'>) => setShowpresasync(presentation),
  updateslide: uploadSlideLocalImage,
  slidenav(message: FromMacAddin<'slidenav'>) {
    toWindows(message)
    checkCurrSlideCover(message.to)
  },

  // Only the checks need it, and each edit sends it anew before them.
  prestotal: ({ total }: FromMacAddin<'prestotal'>) => setPrestotal(total),
  startupdatechanges() {
    holdPictures()
    setTimeout(() => void followName().then(() => ask('CheckDeletedSlides')), 1000)
  },
  slidechange: setSlideChange,
  currpresslides(message: FromMacAddin<'currpresslides'>) {
    if (message.slides) sortSlides(message.slides)
    toWindows(message)
  },
}

// ── The list

const newSlide = (
  { pptSlideId, problem, shapes }: MacSlide,
  index: number,
  deck: string = randomUUID(),
): AddinSlide => ({
  id: '',
  index,
  slideId: randomUUID(),
  pptSlideId: pptSlideId ?? index + 1,
  pptSlideIndex: index + 1,
  note: '',
  shapes: shapes ?? [],
  status: SlideStatus.INIT,
  update: false,
  cover: '',
  key: '',
  coverLocalPath: '',
  clickCount: 0,
  step: -1,
  deck,
  ...(problem && { problem }),
})

export function formatSlides(list: MacSlide[]): AddinSlide[] {
  const deck = randomUUID()
  return list.map((slide, index) => newSlide(slide, index, deck))
}

/** The list that it replaces is kept for the return of its presentation. */
function setList(list: Partial<Pick<AddinState, 'pageSetup' | 'slides'>>): void {
  const { pageSetup = null, slides = [] } = lumo.store.state.addin
  if (slides[0]) lists.set(slides[0].deck, { pageSetup, slides })
  uploads.clear()
  failed.clear()
  lumo.store.dispatch('setAddin', { ...list, operations: {} })
}

async function setShowpresasync(text: string): Promise<void> {
  const { store } = lumo
  clearTimeout(creationTimer)
  clearTimeout(changeTimer)
  changeTimer = undefined
  const presentation = JSON.parse(text) as MacPresentation
  shown = presentation
  const name = await powerPointScript.getActivePresentation()
  const names = await powerPointScript.getPresentations()
  if (shown !== presentation) return
  shownName = name
  openNames = names
  const { title, slides } = presentation

  const exported = slides.find(slide => slide.coverLocalPath)
  if (!exported || !store.state.lesson?.presentation) return uploadAsNew()

  // Other presentations have slides with the same ids, but not the same pictures.
  const isShown = (list: AddinSlide[]) =>
    list.some(
      ({ coverLocalPath: path }) => path && slides.some(({ coverLocalPath }) => coverLocalPath === path),
    )
  if (!isShown(slidesNow())) setList([...lists.values()].find(list => isShown(list.slides)) ?? { slides: [] })
  if (slidesNow().length > 0) followShown(slides)
  const { pptSlideId = slides.indexOf(exported) + 1, coverLocalPath } = exported
  toWindows({ op: 'switchpresentation', pptSlideId, coverLocalPath, title })
  creationTimer = setTimeout(() => toWindows({ op: 'presentationupdated' }), 5000)
}

/** Presentations that were never saved all have the same few names. */
const shownPath = (): string | undefined => (shownName.includes('/') ? shownName : undefined)

function keepName(): void {
  const { pageSetup } = lumo.store.state.addin
  const path = shownPath()
  if (pageSetup && path)
    lumo.store.dispatch('setAddin', { pageSetup: { ...pageSetup, title: shown?.title, path } })
}

/** The teacher may save the presentation for the first time, or under another name, while it shows. */
async function followName(): Promise<void> {
  const before = shownName
  const isShowing = () => {
    const { addinStatus: stage } = lumo.store.state
    return stage > AddinStatusMap.STARTING && stage < AddinStatusMap.QUIT && shownName === before
  }
  if (!openNames.includes(before) || !isShowing()) return
  const names = await powerPointScript.getPresentations()
  if (names.length === 0 || !isShowing()) return
  if (!names.includes(before)) {
    const [name, ...others] = names.filter(one => !openNames.includes(one))
    // Another one may have been opened meanwhile.
    if (!name || others.length > 0) return
    shownName = name
    keepName()
  }
  openNames = names
}

/**
 * Brings the list up to date. The add-in reports no change that it has not been asked about before the show, and takes
 * it for known afterwards.
 */
function followShown(slides: MacSlide[]): void {
  const ids = slides.map(({ pptSlideId }, at) => pptSlideId ?? at + 1)
  const gone = slidesNow().flatMap(({ pptSlideId: id }) => (ids.some(own => sameId(own, id)) ? [] : id))
  lumo.store.dispatch('removeAddinSlides', gone)
  setPrestotal(slides.length)
  keepName()
  slides.forEach((slide, at) => {
    const known = slidesNow().find(({ pptSlideId }) => sameId(pptSlideId, ids[at]))
    const isEdited = known?.coverLocalPath && known.coverLocalPath !== slide.coverLocalPath
    if (!known || isEdited) changeSlide({ ...slide, pptSlideId: ids[at] }, at + 1)
  })
  sortSlides(ids)
  toWindows({ op: 'presadd' })
  if (slidesNow().some(({ update }) => update)) toWindows({ op: 'presupdate' })
}

/** Starts with the slides of the presentation that shows, none of which is stored yet. */
export function uploadAsNew(): void {
  if (!shown) return
  const { title, width, height, slides } = shown
  clearTimeout(creationTimer)
  const pictures = slides.flatMap(({ coverLocalPath }) => coverLocalPath || [])
  const pageSetup = { title, width, height, count: slides.length, path: shownPath(), pictures }
  setList({ pageSetup, slides: formatSlides(slides) })
  creationTimer = setTimeout(() => toWindows({ op: 'presentationcreated' }), creationDelay)
  // PowerPoint is still busy with a problem on the first slide.
  setTimeout(updateNextSlide, slides[0]?.problem ? 1000 : 0)
}

// ── Pictures

/** The lesson page has fetched new credentials. */
export function setSlideUploader(uploader: AddinImageUploader): void {
  const isFirst = !qiniuUploader
  qiniuUploader = uploader
  // A show may have begun before.
  if (isFirst && shown) updateNextSlide()
}

async function uploadSlideLocalImage({
  slideindex,
  coverlocalpath,
}: FromMacAddin<'updateslide'>): Promise<void> {
  if (!qiniuUploader || changeTimer) return
  const slide = slidesNow()[slideindex - 1]
  if (!slide) return
  if (coverlocalpath) {
    pictures.add(coverlocalpath)
    updateSlide({ ...idOf(slide), coverLocalPath: coverlocalpath })
    void uploadPicture({ ...slide, coverLocalPath: coverlocalpath })
  } else {
    failed.add(keyOf(slide))
  }
  updateNextSlide()
}

const idOf = ({ deck, pptSlideId }: AddinSlide): AddinSlideKey => ({ deck, pptSlideId })

export const updateSlide = (change: Partial<AddinSlide> & AddinSlideKey): void =>
  lumo.store.dispatch('changeAddinSlides', [change])

function uploadPicture(slide: AddinSlide): Promise<void> {
  const upload = storePicture(slide).then(image => {
    if (uploads.get(keyOf(slide)) !== upload) return
    uploads.delete(keyOf(slide))
    if (!image) return
    const { key, qiniuDomain } = image
    updateSlide({ ...idOf(slide), key, cover: qiniuDomain + key, status: SlideStatus.UPLOADED })
  })
  uploads.set(keyOf(slide), upload)
  return upload
}

async function storePicture({ coverLocalPath, id, slideId }: AddinSlide) {
  if (!coverLocalPath) return undefined
  // The add-in may report a picture before the system has written it.
  if (!(await exportedFile(coverLocalPath))) await sleep(1000)
  return qiniuUploader?.uploadImage(coverLocalPath, String(id || slideId))
}

/** Asks for the first missing picture, so that one is exported while the others are stored. */
function updateNextSlide(): void {
  clearTimeout(exportTimer)
  // The lesson may have ended while slides were still being exported.
  if (changeTimer || !slidesNow().length || !lumo.store.state.lesson) return
  const next = slidesNow().findIndex(slide => !slide.coverLocalPath && !failed.has(keyOf(slide)))
  if (next < 0) {
    exportTimer = setTimeout(() => void checkAllSlidesUpdate(), lastPictureDelay)
    return
  }
  ask('UpdateSlide', [next + 1])
  exportTimer = setTimeout(() => isLinked() && void followName().then(updateNextSlide), answerTimeout)
}

/** Stores what is left, and has the lesson page pass everything on to the service. */
async function checkAllSlidesUpdate(): Promise<void> {
  const left = () =>
    slidesNow().filter(({ coverLocalPath, status }) => coverLocalPath && status === SlideStatus.INIT)
  await Promise.all(left().map(slide => uploads.get(keyOf(slide)) ?? uploadPicture(slide)))
  if (slidesNow().some(({ status }) => status === SlideStatus.UPLOADED))
    toWindows({ op: 'presentationupdated' })
  // The storage may be out of reach for a while.
  clearTimeout(retryTimer)
  if (left().length > 0) retryTimer = setTimeout(() => isLinked() && updateNextSlide(), answerTimeout)
}

function checkCurrSlideCover(to: number): void {
  const slide = slidesNow()[to - 1]
  if (!slide || slide.key || changeTimer || uploads.has(keyOf(slide))) return
  ask('UpdateSlide', [to])
  setTimeout(() => toWindows({ op: 'presentationupdated' }), 3000)
}

/** The lesson's pictures on this computer, which are about to be deleted. The next lesson has them exported anew. */
export function takePictures(): string[] {
  const paths = [...pictures, ...slidesNow().map(({ coverLocalPath }) => coverLocalPath ?? '')]
  setList({ slides: [] })
  pictures.clear()
  lists.clear()
  return [...new Set(paths)].filter(Boolean)
}

// ── Changes during the lesson. The add-in is asked about one slide after the other.

/** Until `sortSlides`, or for a while if the add-in does not answer. */
function holdPictures(): void {
  clearTimeout(changeTimer)
  changeTimer = setTimeout(releasePictures, answerTimeout)
}

function releasePictures(): void {
  clearTimeout(changeTimer)
  changeTimer = undefined
  updateNextSlide()
}

function setPrestotal(total = 0): void {
  const { pageSetup } = lumo.store.state.addin
  if (pageSetup && total)
    lumo.store.dispatch('setAddin', { pageSetup: { ...pageSetup, count: total }, operations: {} })
}

/** Asks about every slide. A further edit starts this again. */
export function checkSlides(): void {
  holdPictures()
  checkSlide(1)
}

function checkSlide(si: number): void {
  checked = si
  ask('CheckSlideChange', [si])
}

function setSlideChange({ type, slide, si }: FromMacAddin<'slidechange'>): void {
  const changed = typeof slide === 'string' ? (JSON.parse(slide) as MacSlide) : slide
  holdPictures()
  // To the add-in, one that was deleted while the client was closed is not new when it comes back.
  const id = changed?.pptSlideId
  const isMissing = id && !slidesNow().some(({ pptSlideId }) => sameId(pptSlideId, id))
  if (changed && (type === 'add' || type === 'update' || isMissing)) changeSlide(changed, si)

  if (si !== checked) return
  const count = lumo.store.state.addin.pageSetup?.count ?? 0
  if (si < count) checkSlide(si + 1)
  if (si !== count) return
  // Not the `operations`, which a further edit has emptied.
  const hasNew = slidesNow().some(({ id }) => !id)
  if (hasNew) toWindows({ op: 'presadd' })
  if (slidesNow().some(({ update }) => update)) toWindows({ op: 'presupdate' })
  setTimeout(() => ask('GetCurrPresSlides'), hasNew ? 1000 : 0)
}

function changeSlide(changed: MacSlide, si: number): void {
  const { operations = {} } = lumo.store.state.addin
  const slides = [...slidesNow()]
  const known = slides.findIndex(({ pptSlideId }) => sameId(pptSlideId, changed.pptSlideId))
  if (known < 0) {
    const added = newSlide(changed, si - 1, slides[0]?.deck)
    slides.splice(si - 1, 0, added)
    const add = { slides: [...(operations.add?.slides ?? []), added] }
    lumo.store.dispatch('setAddin', { slides: numberSlides(slides), operations: { ...operations, add } })
    return
  }
  const before = slides[known]!
  const { problem = before.problem, shapes = [] } = changed
  const updated: AddinSlide = {
    ...before,
    ...(problem && { problem }),
    ...{ shapes, status: SlideStatus.INIT, coverLocalPath: null, update: true },
  }
  slides[known] = updated
  uploads.delete(keyOf(updated))
  failed.delete(keyOf(updated))
  const update = { slides: [...(operations.update?.slides ?? []), updated] }
  lumo.store.dispatch('setAddin', { slides, operations: { ...operations, update } })
}

/** Takes over the presentation's order. A list of another length comes from before the last change. */
function sortSlides(ids: Id[]): void {
  const slides = slidesNow()
  const sorted = ids.flatMap(id => slides.find(({ pptSlideId }) => sameId(pptSlideId, id)) ?? [])
  if (ids.length !== slides.length || sorted.length !== slides.length) return
  lumo.store.dispatch('setAddin', { slides: numberSlides(sorted), operations: {} })
  releasePictures()
}
