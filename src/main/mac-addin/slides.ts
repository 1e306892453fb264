/** The shows of PowerPoint on macOS, and what becomes of the add-in's messages about them. */
import type { FromMacAddin } from '@/shared/addin-messages'
import type { MacPresentation } from '@/shared/records/addin'
import { lumo } from '../lumo'
import { deletePictures } from './places'
import { ShownPresentation } from './shown-presentation'
import { setPrestotal } from './slide-list'
import { toWindows } from './to-windows'

/** Those of the lesson. The last one is shown. */
const shows: ShownPresentation[] = []

export const shownPresentation = (): ShownPresentation | undefined => shows.at(-1)

export const slideMessages = {
  showpresasync({ presentation }: FromMacAddin<'showpresasync'>) {
    const report = JSON.parse(presentation) as MacPresentation
    shownPresentation()?.end()
    const before = shows.findLast(show => show.isSame(report))
    shows.push(new ShownPresentation(report, before))
  },
  updateslide(message: FromMacAddin<'updateslide'>) {
    const presentation = shownPresentation()
    // PowerPoint was still exporting it when the lesson ended.
    if (!presentation) return deletePictures([message.coverlocalpath])
    presentation.uploadSlideLocalImage(message)
  },
  slidenav(message: FromMacAddin<'slidenav'>) {
    toWindows(message)
    shownPresentation()?.checkCurrSlideCover(message.to)
  },

  // Only the checks need it, and each edit sends it anew before them.
  prestotal: ({ total }: FromMacAddin<'prestotal'>) => setPrestotal(total),
  startupdatechanges: () => shownPresentation()?.startUpdateChanges(),
  slidechange: (message: FromMacAddin<'slidechange'>) => shownPresentation()?.setSlideChange(message),
  currpresslides(message: FromMacAddin<'currpresslides'>) {
    if (message.slides) shownPresentation()?.sortSlides(message.slides)
    toWindows(message)
  },
}

/** The lesson's pictures on this computer, which are about to be deleted. The next lesson has them exported anew. */
export function takePictures(): string[] {
  shownPresentation()?.end()
  lumo.store.dispatch('setAddin', { slides: [] })
  return shows.splice(0).flatMap(({ pictures }) => [...pictures])
}
