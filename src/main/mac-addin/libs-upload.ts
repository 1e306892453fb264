/** Stores the pictures of a presentation that the teacher uploads as a deck or a paper, one after the other. */
import type { FromMacAddin } from '@/shared/addin-messages'
import { LibsUploadStatus } from '@/shared/constants'
import type { AddinLibs, LibsDeck, LibsShape, LibsSlide } from '@/shared/records/addin'
import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { lumo } from '../lumo'
import type { AddinImageUploader } from './image-uploader'
import { clearSlides } from './local-files'
import { exportedFile } from './places'
import { powerPointScript } from './power-point-script'
import { checkShapeSize } from './shape-size'
import { askForUpload } from './upload-failure'

type Kind = 'collection' | 'paper'

/** The pause before a picture is sent again. */
const retryDelay = 5000

const macros = { collection: 'UploadCollection_Slide', paper: 'UploadPaper_Slide' }

let qiniuUploader2: AddinImageUploader | undefined
/** The record being uploaded. The page may write an older copy of it into the store. */
let current: LibsDeck | undefined

export const setLibsUploader = (uploader: AddinImageUploader): void => void (qiniuUploader2 = uploader)

export const uploadMessages = {
  uploadprogress: uploadProgress,
  uploadcollection: ({ cards }: FromMacAddin<'uploadcollection'>) => uploadWhole('collection', cards),
  uploadcollection_slides: ({ cards }: FromMacAddin<'uploadcollection_slides'>) =>
    uploadBySlide('collection', cards),
  uploadcollection_slide: ({ slide }: FromMacAddin<'uploadcollection_slide'>) =>
    setSlide('collection', slide),
  uploadpaper: ({ paper }: FromMacAddin<'uploadpaper'>) => uploadWhole('paper', paper),
  uploadpaper_slides: ({ paper }: FromMacAddin<'uploadpaper_slides'>) => uploadBySlide('paper', paper),
  uploadpaper_slide: ({ slide }: FromMacAddin<'uploadpaper_slide'>) => setSlide('paper', slide),
}

const libsNow = (): AddinLibs => lumo.store.state.addin.libs ?? {}

/** Leaves the other fields as they are now, so that a cancellation is never undone. */
const change = (changes: Partial<AddinLibs>) =>
  lumo.store.dispatch('setAddin', { libs: { ...libsNow(), ...changes } })

/** The page names the presentation as long as it wants it. */
const isAwaited = () => libsNow().presPath !== undefined

/** False once the teacher has cancelled, closed the page or started another upload. */
const isWanted = (kind: Kind, record: LibsDeck): boolean =>
  current === record && libsNow()[kind] !== undefined && libsNow().status !== LibsUploadStatus.CANCEL

/** A copy, because the record goes on changing. */
const keep = (kind: Kind, record: LibsDeck, changes: Partial<AddinLibs> = {}) =>
  change({ [kind]: structuredClone(record), ...changes })

// ── Pictures

/**
 * Undefined if there is no such picture. The storage may be out of reach for a while, so it goes on trying. Throws once
 * the upload is over.
 */
async function store(localPath: string | undefined): Promise<string | undefined> {
  const record = current
  const isOver = () =>
    current !== record ||
    !lumo.windows.libsWin ||
    !isAwaited() ||
    libsNow().status === LibsUploadStatus.CANCEL
  while (qiniuUploader2 && localPath && (await exportedFile(localPath))) {
    const image = await qiniuUploader2.uploadImage(localPath, randomUUID())
    if (image) return image.qiniuDomain + image.key
    await sleep(retryDelay)
    if (isOver()) throw new Error('a picture could not be stored')
  }
  return undefined
}

async function uploadShapeImage(shape: LibsShape): Promise<void> {
  shape.id = randomUUID()
  const address = await store(shape.LocalPath)
  if (address) shape.URL = address
}

/** The service and the phone know the address of a picture that is missing. */
const uploadCoverImage = async (localPath: string | undefined): Promise<string> =>
  (await store(localPath)) ?? (qiniuUploader2 ? 'lumo://error' : '')

async function uploadCovers(slide: LibsSlide): Promise<void> {
  const cover = await uploadCoverImage(slide.LocalPath)
  if (cover) slide.Cover = cover
  const { Background } = slide
  if (Background) Background.Data = await uploadCoverImage(Background.LocalPath ?? Background.localPath)
}

async function uploadMasters(deck: LibsDeck): Promise<void> {
  for (const master of deck.Masters ?? []) {
    master.Shapes ??= []
    master.Layouts ??= [{ Shapes: [] }]
    for (const { Shapes = [] } of [master, ...master.Layouts])
      for (const shape of Shapes) await uploadShapeImage(shape)
  }
}

async function sizeOf(localPath: string | undefined) {
  const file = await exportedFile(localPath)
  if (!file) throw new Error('no such picture')
  const { imageSizeFromFile } = await import('image-size/fromFile')
  return imageSizeFromFile(file)
}

// ── Uploads

async function begin(kind: Kind, text: string): Promise<LibsDeck> {
  const record = JSON.parse(text) as LibsDeck
  current = record
  // The teacher may have cancelled while the add-in was preparing it.
  if (!isAwaited()) return record
  keep(kind, record)
  if (kind === 'collection') await uploadMasters(record)
  return record
}

/** The add-in sends each slide when it is asked for. */
async function uploadBySlide(kind: Kind, text: string): Promise<void> {
  const record = await begin(kind, text)
  if (isWanted(kind, record)) void askForUpload(macros[kind], [1])
}

async function setSlide(kind: Kind, text: string): Promise<void> {
  const slide = JSON.parse(text) as LibsSlide
  const record = current
  if (!record) return
  try {
    if (isWanted(kind, record)) await uploadSlide(kind, record, slide)
  } finally {
    // The teacher has cancelled while it was being exported or uploaded. A new upload may use the same files.
    if (current === record && !isWanted(kind, record)) await clearSlides([slide])
  }
}

async function uploadSlide(kind: Kind, record: LibsDeck, slide: LibsSlide): Promise<void> {
  const number = slide.SlideIndex ?? slide.Index ?? 0
  if (kind === 'collection') await uploadCovers(slide)
  for (const [n, shape] of (slide.Shapes ?? []).entries()) {
    if (!isWanted(kind, record)) return
    const sized = kind === 'collection' ? await checkShapeSize(shape, () => sizeOf(shape.LocalPath)) : shape
    slide.Shapes![n] = sized
    await uploadShapeImage(sized)
  }
  if (!isWanted(kind, record)) return

  record.progress = number
  const count = record.Slides?.length ?? 0
  if (number < 1 || number > count) return keep(kind, record)
  record.Slides![number - 1] = { ...record.Slides![number - 1], ...slide }
  const isLast = number === count
  keep(kind, record, isLast ? { status: LibsUploadStatus.UPLOADEDSUCCESS } : {})
  if (isLast) powerPointScript.macro('Upload_ClearCache')
  else void askForUpload(macros[kind], [number + 1])
}

async function uploadWhole(kind: Kind, text: string): Promise<void> {
  const record = await begin(kind, text)
  if (!isWanted(kind, record)) return
  if (!record.Slides?.length) return keep(kind, record)
  for (const [n, slide] of record.Slides.entries()) {
    if (kind === 'collection') await uploadCovers(slide)
    if (!isWanted(kind, record)) return
    record.progress = n + 1
    keep(kind, record)
    for (const shape of slide.Shapes ?? []) {
      await uploadShapeImage(shape)
      if (!isWanted(kind, record)) return
    }
  }
  keep(kind, record, { status: LibsUploadStatus.UPLOADEDSUCCESS })
}

// ── The add-in's own progress

const statuses: Record<number, LibsUploadStatus> = {
  0: LibsUploadStatus.ERROR,
  10: LibsUploadStatus.PREPARING,
  20: LibsUploadStatus.PARSING,
  30: LibsUploadStatus.PARSINGCOMPLETE,
  40: LibsUploadStatus.STARTUPLOAD,
}

function uploadProgress({ state = -1, failedmsg }: FromMacAddin<'uploadprogress'>): void {
  const libs = libsNow()
  // The add-in goes on for a while after the teacher has cancelled.
  if (!isAwaited() || (libs.status === LibsUploadStatus.CANCEL && !libs.failedmsg)) return
  if (failedmsg) console.log('uploadprogress failed:', failedmsg)
  const status = failedmsg ? LibsUploadStatus.CANCEL : statuses[state]
  change({ ...(status !== undefined && { status }), ...(failedmsg && { failedmsg }) })
}
