/*
 * Defines the templates on offer: the built-in seminar template and two variants derived from it.
 * A variant picks some of the built-in layouts and changes their colours, outlines, logo and
 * subject word. `designs` joins each template with what its pictures are drawn from, and
 * `templates` is the same list without that.
 */
import { builtinSeminarTemplate, seminarPictures } from '@/shared/builtin-seminar-template'
import { deployment } from '@/shared/deployment'
import type { DirectorShape, DirectorTemplate } from '@/shared/records/director'
import { daylight, mountains, night } from './backdrops'

/** A template with what its pictures are drawn from. */
export interface Design {
  template: DirectorTemplate
  /**
   * SVG content without the outer `svg` element.
   */
  backdrop: string
  logoColour: string
}

interface Variant extends Pick<DirectorTemplate, 'templateId' | 'title' | 'introduction'> {
  /** Positions of the built-in layouts that it has. */
  layouts: number[]
  /** What replaces the built-in colours. */
  colours: Record<string, string>
  /**
   * Given only to shapes that have an outline already.
   */
  outline: DirectorShape['outline']
  subject: string
}

/** The built-in layouts in other colours, with pictures of their own. */
function variant({ layouts, colours, outline, subject, ...names }: Variant): DirectorTemplate {
  const folder = `${deployment.directorPictureHosts.layouts}/livecaster/${names.templateId}`
  // The reviver sees the shape's values at every depth and swaps those that equal a key of
  // `colours` exactly, letter case included. A colour inside a longer string stays. The round trip
  // through JSON also makes a copy, so the built-in template is not changed. The spreads after it
  // win over the recoloured fields.
  const recolour = (shape: DirectorShape): DirectorShape => ({
    ...(JSON.parse(JSON.stringify(shape), (_key, value) => colours[value] ?? value) as DirectorShape),
    ...(shape.content && { content: shape.content.replace('研讨会', subject) }),
    ...(shape.outline && { outline }),
    ...(shape.src === seminarPictures.logo && { src: `${folder}/logo.png` }),
  })
  // Numbers follow the variant's own order and not the built-in one: the third slide of template 4
  // has layout 1, the `slideTemplateId` 4003 and the preview `2.png`.
  const slides = layouts.map((layout, position) => {
    const { title, shapes } = builtinSeminarTemplate.slides[layout]!
    return {
      index: position + 1,
      title,
      slideTemplateId: names.templateId * 1000 + position + 1,
      preview: `${folder}/${position}.png`,
      background: { type: 'image' as const, image: `${folder}/backdrop.png` },
      shapes: shapes.map(recolour),
    }
  })
  return { ...names, width: 1920, height: 1080, cover: slides[0]!.preview, slides }
}

/**
 * Turns the palette round for a light backdrop: white becomes dark blue, and the dark `#131D45`
 * becomes white.
 */
const course = variant({
  templateId: 3,
  title: '浅色课程模板',
  introduction: '明亮简洁的讲授布局，突出课件与主讲人，适用于录制课程和日常直播教学。',
  layouts: [0, 1, 2, 3, 4, 6],
  colours: {
    '#fff': '#1d3461',
    '#ffffffb2': '#1d3461b2',
    '#ffffff4c': '#1d346133',
    '#D8D8D8': '#51648a',
    '#131D45': '#ffffff',
    '#f6f7f8': '#ffffff',
  },
  outline: { width: 3, color: '#9cc2f7', style: 'solid' },
  subject: '课程',
})

const defence = variant({
  templateId: 4,
  title: '墨绿答辩模板',
  introduction: '沉稳的学术风格，汇报人与评委同屏出镜，适用于学位答辩、学术报告和成果发布。',
  layouts: [0, 3, 1, 5, 6, 7, 8],
  colours: { '#131D45': '#0a2f2c', '#172143': '#0a2f2c', '#ffffff4c': '#e9c77b80' },
  outline: { width: 3, color: '#e9c77b', style: 'solid' },
  subject: '答辩',
})

/**
 * Callers get the templates listed in this order.
 */
export const designs: Design[] = [
  { template: builtinSeminarTemplate, backdrop: night, logoColour: '#fff' },
  { template: course, backdrop: daylight, logoColour: '#3d84ee' },
  { template: defence, backdrop: mountains, logoColour: '#e9c77b' },
]

export const templates = designs.map(({ template }) => template)
