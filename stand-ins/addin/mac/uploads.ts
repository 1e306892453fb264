/** The macros that take the presentation apart: for the deck and paper libraries. */
import type { LibsShape, LibsSlide } from '@/shared/records/addin'
import { deck } from '../deck/deck'
import { picture, rect } from '../deck/drawing'
import { decoded } from './authoring'
import type { Command } from './endpoint-client'
import type { MacAddin } from './mac-addin'

const box = { left: 0, top: 0, width: 960, height: 540 }

export function uploadMacros(addin: MacAddin): Record<string, Command> {
  const { presentation, post } = addin
  const { title: Title } = presentation
  const header = { Title, Width: deck.width, Height: deck.height }

  const shape = (name: string, content: string): LibsShape => ({
    ...{ Top: 0, Left: 0, Width: deck.width, Height: deck.height },
    LocalPath: presentation.write(name, content),
  })
  const background = () => picture('#ffffff', rect(box, '#e9ecf0'))
  const slideAt = (number: unknown) => presentation.slides[Number(number) - 1]

  async function begin(path: unknown): Promise<boolean> {
    const isOpen = decoded(path) === presentation.path
    if (!isOpen) await post({ op: 'uploadprogress', state: 0, failedmsg: 'The presentation is not open.' })
    else for (const state of [10, 20, 30, 40]) await post({ op: 'uploadprogress', state })
    return isOpen
  }

  return {
    async UploadCollection_Slides([, path]) {
      if (!(await begin(path))) return
      const Masters = [{ Shapes: [shape('master', background())] }]
      const Slides = presentation.slides.map((_, n) => ({ SlideIndex: n + 1 }))
      void post({ op: 'uploadcollection_slides', cards: JSON.stringify({ ...header, Masters, Slides }) })
    },
    UploadCollection_Slide([number]) {
      const slide = slideAt(number)
      if (!slide) return
      const content = slide.pictures.at(-1)!
      const record: LibsSlide = {
        SlideIndex: Number(number),
        LocalPath: presentation.write('cover', content),
        Background: {
          ...{ Type: 'FillPicture', Transparency: 0 },
          LocalPath: presentation.write('background', background()),
        },
        ...(slide.problem && { Problem: slide.problem }),
        Shapes: [shape('shape', content)],
      }
      void post({ op: 'uploadcollection_slide', slide: JSON.stringify(record) })
    },
    async UploadPaper_Slides([, path]) {
      if (!(await begin(path))) return
      const Slides = presentation.slides.map((_, n) => ({ Index: n + 1 }))
      void post({ op: 'uploadpaper_slides', paper: JSON.stringify({ ...header, Slides }) })
    },
    UploadPaper_Slide([number]) {
      const slide = slideAt(number)
      if (!slide) return
      const record: LibsSlide = {
        Index: Number(number),
        ...(slide.problem && { Problem: slide.problem }),
        Shapes: [shape('shape', slide.pictures.at(-1)!)],
      }
      void post({ op: 'uploadpaper_slide', slide: JSON.stringify(record) })
    },
    Upload_ClearCache() {},
  }
}
