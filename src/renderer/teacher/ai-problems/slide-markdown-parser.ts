/*
 * Condenses the slides of a presentation into markdown with one section for each slide or group of
 * slides. The constructor does the reading: for each slide it collects the shapes, puts them into
 * reading order and then picks a title among them. `generateMarkdown` and `groupSlides` write
 * their documents from the resulting `slides` and send them over the bridge to be saved. Each
 * shape carries its own markdown, so the one chosen as title can be left out of the body.
 */
import { bridge } from '@/renderer/common/bridge'
import type { CoursewareShape, CoursewareSlide, TextRun } from '@/shared/records/questions'

/**
 * The highest score wins. A shape at the top of the slide can gain up to 2 points for size and
 * weight, so it may reach 7 and pass a placeholder.
 */
const titleScores = { PlaceholderTitle: 6, ShapeTitle: 6, PostionTitle: 5 } as const
type TitleType = keyof typeof titleScores

/**
 * One shape can have several of these, for example as a placeholder and by its position.
 */
interface TitleCandidate {
  shapeId: number
  score: number
  titleType: TitleType
  text: string
}

interface ShapeContent {
  text: string
  texts: TextRun[]
  /** Bullet lines, each beginning with a line break. */
  markdown: string
}

export interface ParsedShape {
  shapeId: number
  type: unknown
  shapeType: unknown
  top: number
  left: number
  width: number
  height: number
  fontSize: number
  content: ShapeContent
  isTitle: boolean
  /** Emphasised texts, set by `getImportantTexts`. */
  importantTexts?: string[]
}

export interface ParsedSlide {
  /** Counted from 1. */
  page: number
  width?: number
  height?: number
  title: string
  titles: TitleCandidate[]
  /** In reading order. */
  shapes: ParsedShape[]
  note: string
  /** The ordinary shapes in the add-in's order. */
  markdown: string
}

/** Consecutive slides with the same title. */
interface SlideGroup {
  title: string
  slides: ParsedSlide[]
  markdown: string
  pages: number[]
}

interface Deck {
  slides?: CoursewareSlide[]
  width?: number
  height?: number
  title?: string
}

/** Notes are added only while the document is shorter. */
const notesUntil = 200
/** Shapes with less text are page numbers and the like. */
const minText = 2

/** Turns the slides that the presentation add-in reports into one markdown document. */
export class SlideMarkdownParser {
  oSlides: CoursewareSlide[] = []
  slides: ParsedSlide[] = []
  width?: number
  height?: number
  title?: string
  markdown = ''
  groups: SlideGroup[] = []
  /**
   * Undefined until `groupSlides` has run.
   */
  groupsMarkdown?: string

  constructor({ slides, width, height, title }: Deck) {
    if (width) this.width = width
    if (height) this.height = height
    if (title) this.title = title
    // Has to come last, because reading the slides already needs the page's size.
    this.setSlides(slides)
  }

  setSlides(slides?: CoursewareSlide[]): void {
    // An empty list leaves the slides read before in place.
    if (!slides?.length) return
    // The add-in may send null for what a shape doesn't have.
    this.oSlides = JSON.parse(
      JSON.stringify(slides),
      (_name, value) => value ?? undefined,
    ) as CoursewareSlide[]
    this.slides = this.formatSlides()
  }

  /** A slide that can't be read ends the list, as does a shape that of its slide. */
  formatSlides(slides = this.oSlides): ParsedSlide[] {
    const { width, height } = this
    const parsed: ParsedSlide[] = []
    eachUntilFailure(slides, (slide, n) => {
      const { shapes, titles, markdown } = this.getShapes(slide)
      // Sorting comes before the title, so that among equally large texts the upper one is chosen.
      this.setShapesOrder(shapes)
      const title = this.getTitle(shapes, { width, height, titles })
      parsed.push({ page: n + 1, width, height, title, titles, shapes, note: slide.note ?? '', markdown })
    })
    return parsed
  }

  getShapes({ Shapes = [], Problem, ProblemBodys = [] }: CoursewareSlide) {
    const shapes: ParsedShape[] = []
    const titles: TitleCandidate[] = []
    let markdown = ''
    // If a shape fails, the ones before it are kept, and the question is still read.
    eachUntilFailure(Shapes, shape => {
      const content = ordinaryContent(shape)
      if (/^ppPlaceholder(Center)?Title$/.test(shape.PlaceholderFormat?.Type ?? '')) {
        titles.push(candidate('PlaceholderTitle', shape.ID, content.text))
      }
      if (shape.title) titles.push(candidate('ShapeTitle', shape.ID, content.text))
      markdown += content.markdown
      shapes.push(parsedShape(shape, content))
    })
    if (Problem) {
      const options = (Problem.Bullets ?? []).flatMap(({ Contents = [] }) => Contents)
      // These shapes add nothing to the slide's `markdown`, but they do reach the document through
      // `shapes`.
      eachUntilFailure([...ProblemBodys, ...options], shape =>
        shapes.push(parsedShape(shape, problemContent(shape))),
      )
    }
    return { shapes, titles, markdown }
  }

  /** A tall right column is read after everything else. */
  setShapesOrder(shapes: ParsedShape[]): void {
    // Comparisons with NaN are false, so without the page's size no shape counts as right and all
    // are simply sorted.
    const { width = NaN, height = NaN } = this
    // On a page of 960 by 540 this means starting beyond 480, wider than 240 and below 81, which
    // leaves out a heading at the top.
    const isRight = (shape: ParsedShape) =>
      shape.left > width / 2 && shape.width > width / 4 && shape.top > height * 0.15
    const right = shapes.filter(isRight)
    // The heights are added up, so several small boxes can form a column. On a height of 540 they
    // must come to more than 270.
    if (right.reduce((sum, shape) => sum + shape.height, 0) <= height / 2 || right.length === 0) {
      return this.sortShapes(shapes)
    }
    const others = shapes.filter(shape => !isRight(shape))
    for (const column of [others, right]) this.sortShapes(column)
    // The array is refilled in place because the caller goes on using the same one.
    shapes.splice(0, shapes.length, ...others, ...right)
  }

  sortShapes(shapes: ParsedShape[]): void {
    // Tops are compared exactly: a shape at 200.1 follows one at 200, even if it is further left.
    shapes.sort((a, b) => a.top - b.top || a.left - b.left)
  }

  /** The best candidate's text. Without a candidate, that of the largest font, if it is large enough. */
  getTitle(
    shapes: ParsedShape[],
    { width = NaN, height = NaN, titles }: Pick<ParsedSlide, 'width' | 'height' | 'titles'>,
  ): string {
    for (const { shapeId, left, top, fontSize, content } of shapes) {
      // The test is negated so that an unknown page size, being NaN, skips the shape. A title may
      // stick out by up to 10 at the top or left, and must start in the top 15 percent.
      if (!(left >= -10 && top >= -10 && left < width && top < height * 0.15)) continue
      const bonus = Number(fontSize > 24) + Number(Boolean(content.texts[0]?.Font?.Bold))
      titles.push(candidate('PostionTitle', shapeId, content.text, bonus))
    }
    if (titles.length === 0) {
      // Starting from 16 with a strict comparison, a text of size 16 or less isn't taken, and the
      // first of several equally large ones stays.
      const largest = shapes.reduce<ParsedShape | undefined>(
        (best, shape) => (shape.fontSize > (best?.fontSize ?? 16) ? shape : best),
        undefined,
      )
      if (largest) titles.push(candidate('PostionTitle', largest.shapeId, largest.content.text))
    }
    // The sort is stable, so a tie goes to the candidate added first: a placeholder with 6 stays
    // ahead of a bold text at the top with 5 + 1.
    titles.sort((a, b) => b.score - a.score)
    const [best] = titles
    const shape = best && shapes.find(({ shapeId }) => shapeId === best.shapeId)
    // The mark keeps the title from appearing again as a bullet in the body.
    if (shape) shape.isTitle = true
    return best?.text ?? ''
  }

  generateMarkdown(): string {
    let markdown = ''
    if (this.slides.length > 0) {
      markdown = `# ${this.title ?? Date.now()}`
      const isComplete = eachUntilFailure(this.slides, ({ page, title, shapes, note }) => {
        markdown += `\n\n ## P${page}${title && ` ${title}`}${bodyOf(shapes)}`
        // The length already includes this slide's own body, so a long slide loses its note even
        // when it is the first.
        if (note && markdown.length < notesUntil) markdown += `\n ^${note}`
      })
      // A document that broke off is returned but neither kept nor saved. An empty one, for no
      // slides, is both.
      if (!isComplete) return markdown
    }
    this.markdown = markdown
    this.save(markdown)
    return markdown
  }

  getMarkdown(): string {
    return this.markdown
  }

  groupSlides(): void {
    this.groups = []
    for (const slide of this.slides) {
      const open = this.groups.at(-1)
      // Just the latest group is compared, so a title that returns after a different one opens a
      // new group. For the first slide there is no group yet, and undefined equals no title.
      if (open?.title === slide.title) {
        open.slides.push(slide)
        open.pages.push(slide.page)
      } else {
        this.groups.push({ title: slide.title, slides: [slide], markdown: '', pages: [slide.page] })
      }
    }
    // The headings of untitled groups list their pages, so the groups must be complete first.
    for (const group of this.groups) group.markdown = this.generateGroupMarkdown(group)
    const groups = this.groups.map(({ markdown }) => markdown).join('')
    this.groupsMarkdown = `# ${this.title ?? Date.now()}${groups}`
    this.save(this.groupsMarkdown, '_groups')
  }

  generateGroupMarkdown({ title, slides, pages }: SlideGroup): string {
    // Slides under a shared title get a heading with their page. Without a title the pages are in
    // the group's heading, and the bodies follow each other directly.
    const parts = slides.map(({ page, shapes }) => (title && `\n ### P${page}`) + bodyOf(shapes))
    return `\n\n ## ${title || `P${pages.join(',')}`}${parts.join('')}`
  }

  getGroups(): SlideGroup[] {
    return this.groups
  }

  getGroupsMarkdown(): string | undefined {
    return this.groupsMarkdown
  }

  /** A text is listed once for each way in which it stands out. */
  getImportantTexts(): void {
    for (const shape of this.slides.flatMap(({ shapes }) => shapes)) {
      // A bold red text is therefore listed twice. Colour 0, also the default for a missing one,
      // isn't tested.
      const texts = shape.content.texts.flatMap(({ Text, Font: { Bold, RGB = 0 } = {} }) =>
        [Bold, RGB !== 0 && this.isRed(RGB), RGB !== 0 && this.isYellow(RGB)].filter(Boolean).map(() => Text),
      )
      if (texts.length > 0) shape.importantTexts = texts
    }
  }

  isRed(color: number): boolean {
    const [red, green, blue] = channelsOf(color)
    const mean = (red + green + blue) / 3
    // Green and blue must both be below the mean: (255, 100, 0) has a mean of 118 and is red,
    // (255, 255, 0) has 170 and isn't.
    return red > 250 && red > mean && green < mean && blue < mean
  }

  isYellow(color: number): boolean {
    const [red, green, blue] = channelsOf(color)
    return red > blue && green > blue && blue < 20
  }

  /** Keeps the document with the logs, so that support can see what was sent. */
  private save(markdown: string, suffix = ''): void {
    bridge.send('save-slides-markdown', { name: `${this.title ?? Date.now()}${suffix}`, markdown })
  }
}

/** Whether all went well. */
function eachUntilFailure<Item>(items: Item[], step: (item: Item, index: number) => unknown): boolean {
  try {
    // An exception ends `forEach`, but what the earlier steps have added to the caller's variables
    // remains.
    items.forEach(step)
    return true
  } catch (error) {
    console.error('Reading the slides failed:', error)
    return false
  }
}

const bodyOf = (shapes: ParsedShape[]) =>
  shapes.map(({ isTitle, content }) => (isTitle ? '' : content.markdown)).join('')

const candidate = (titleType: TitleType, shapeId: number, text: string, bonus = 0): TitleCandidate => ({
  ...{ shapeId, titleType, text },
  score: titleScores[titleType] + bonus,
})

const parsedShape = (shape: CoursewareShape, content: ShapeContent): ParsedShape => ({
  shapeId: shape.ID,
  type: shape.Type,
  shapeType: shape.ShapeType,
  top: shape.Top,
  left: shape.Left,
  width: shape.Width,
  height: shape.Height,
  fontSize: shape.FontSize,
  content,
  isTitle: false,
})

/** Each paragraph's level and its runs with text. */
const paragraphsOf = ({ Paragraphs = [] }: CoursewareShape) =>
  Paragraphs.map(({ IndentLevel = 0, Lines = [] }) => ({
    level: IndentLevel,
    runs: Lines.flatMap(({ Texts = [] }) => Texts).filter(({ Text }) => Text),
  }))

function ordinaryContent(shape: CoursewareShape): ShapeContent {
  const paragraphs = paragraphsOf(shape)
  const texts = paragraphs.flatMap(({ runs }) => runs)
  const text = joined(texts)
  // The length is taken over all paragraphs together. The runs are still returned, so
  // `getImportantTexts` sees them even when the shape gives no markdown.
  if (text.length < minText) return { text: '', texts, markdown: '' }
  const markdown = paragraphs.map(({ level, runs }) => bullet(level) + runs.map(formatted).join('')).join('')
  return { text, texts, markdown }
}

/** The text or an option of a question: plain, however short. */
function problemContent(shape: CoursewareShape): ShapeContent {
  const paragraphs = paragraphsOf(shape)
  const texts = paragraphs.flatMap(({ runs }) => runs)
  return {
    text: joined(texts),
    texts,
    markdown: paragraphs.map(({ runs }) => `\n- ${joined(runs)}`).join(''),
  }
}

const joined = (runs: TextRun[]) => runs.map(({ Text }) => Text).join('')

/**
 * Levels 0 and 1 aren't indented, level 2 gets two spaces, and each further level adds a tab.
 */
const bullet = (level: number) => `\n${level < 2 ? '' : `  ${'\t'.repeat(level - 2)}`}- `

function formatted({ Text, Font: { Bold, Subscript, Superscript } = {} }: TextRun): string {
  // Spaces at the ends of a run are lost, so a following " t" is joined directly to the text
  // before it.
  let text = Text.trim()
  if (!text) return ''
  // The marks bring their own spaces, to stand apart from neighbouring runs. A single bold
  // character stays plain.
  if (Bold && text.length > 1) text = ` **${text}** `
  if (Subscript) text = `<sub>${text}</sub>`
  if (Superscript) text = `<sup>${text}</sup>`
  return text
}

/** Small numbers are shades of red. */
const channelsOf = (color: number): [red: number, green: number, blue: number] =>
  color < 255 ? [color, 0, 0] : [(color >> 16) & 255, (color >> 8) & 255, color & 255]
