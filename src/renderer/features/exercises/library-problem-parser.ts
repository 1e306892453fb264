import { bridge } from '@/renderer/common/bridge'
import type { LibraryProblem } from '@/shared/records/exercise'
import type { Id } from '@/shared/records/id'
import { currentAddress } from './rich-text'

/** A file that a marker in the text stands for. Without `src` it could not be saved. */
interface FileEntry {
  src?: string
  width: number
  height: number
}

export interface Bitmap {
  /** A data URL. */
  src: string
  width: number
  height: number
}

/** What the problem shows as drawings and tables, as pictures that the presentation program can read. */
export interface ProblemPictures {
  /** By their addresses. */
  drawings: Map<string, Bitmap>
  /** In the order of the problem's fields: body, options, remark, blanks. */
  tables: Bitmap[]
}

export interface InsertedProblem extends LibraryProblem {
  ImagePath: Record<string, FileEntry>
  MediaPath: Record<string, FileEntry>
  from: 3
}

const ImageMagicWord = (entry: number) => `#Img:${entry}#`
const MediaMagiWord = (entry: number) => `#Media:${entry}#`

const withoutZeroWidthSpace = (markup: string) => markup.replaceAll('&#8203;', '')

/**
 * Reduces a problem's rich text to plain text in which markers stand for pictures and audio, and saves those as
 * files. One parser is for one insertion: its entries are numbered through all fields.
 */
export class LibraryProblemParser {
  private readonly ImagePath: FileEntry[] = []
  private readonly MediaPath: FileEntry[] = []
  private tableIndex = 0
  private htmlRes = ''

  constructor(
    private readonly problemId: Id,
    private readonly pictures: ProblemPictures,
  ) {}

  async getParseResult(problem: LibraryProblem): Promise<InsertedProblem> {
    const { Body, Options, Remark, Blanks } = problem
    const parse = (markup: string) => this.parseHtml(withoutZeroWidthSpace(markup))
    // Each in its turn, because the entries are numbered as they are found.
    const texts = {
      ...(Body && { Body: parse(Body) }),
      ...(Options && { Options: Options.map(option => ({ ...option, value: parse(option.value) })) }),
      ...(Remark && { Remark: this.parseHtml(Remark) }),
      ...(Blanks && { Blanks: Blanks.map(blank => ({ ...blank, Answers: blank.Answers.map(parse) })) }),
    }
    return {
      ...problem,
      ...texts,
      ImagePath: await this.saveFiles(this.ImagePath),
      MediaPath: await this.saveFiles(this.MediaPath),
      from: 3,
    }
  }

  parseHtml(markup: string): string {
    this.htmlRes = ''
    // This parser runs and loads nothing.
    this.walk(new DOMParser().parseFromString(markup, 'text/html').body)
    return this.htmlRes
  }

  private walk(parent: Element): void {
    const isUnderlined = parent.localName !== 'body' && parent.getAttribute('style')?.includes('underline')
    for (const node of parent.childNodes) {
      if (node instanceof Text)
        this.htmlRes += isUnderlined ? node.data.replace(/[ \u3000]/g, '_') : node.data
      else if (node instanceof Element) this.parseElement(node)
    }
  }

  private parseElement(element: Element): void {
    if (element.localName === 'img') this.parseImage(element)
    else if (element.localName === 'table') this.table2Img()
    else if (element.localName === 'audio') this.parseMedia(element)
    else this.walk(element)
  }

  private parseImage(element: Element): void {
    const src = addressOf(element)
    const size = (name: string) => Number(element.getAttribute(name)) || 0
    const drawing = this.pictures.drawings.get(src)
    this.addImage(drawing ?? { src, width: size('width'), height: size('height') })
  }

  private table2Img(): void {
    const picture = this.pictures.tables[this.tableIndex++]
    if (!picture) throw new Error('a table without its picture')
    this.addImage(picture)
  }

  private addImage(entry: FileEntry): void {
    this.htmlRes += ImageMagicWord(this.ImagePath.push(entry) - 1)
  }

  private parseMedia(element: Element): void {
    this.htmlRes += MediaMagiWord(this.MediaPath.push({ src: addressOf(element), width: 0, height: 0 }) - 1)
  }

  private async saveFiles(entries: FileEntry[]): Promise<Record<string, FileEntry>> {
    const saved = await Promise.all(
      entries.map(async ({ src = '', ...size }, entry) => {
        const path = await this.saveImageToTempFolder(src, entry)
        return { ...size, ...(path && { src: path }) }
      }),
    )
    return Object.fromEntries(saved.entries())
  }

  /** The main process chooses the path. */
  private readonly saveImageToTempFolder = (address: string, entry: number) =>
    bridge.invoke('save-exercise-file', { problemId: this.problemId, entry, address })
}

function addressOf(element: Element): string {
  const address = element.getAttribute('src')
  if (address === null) throw new Error(`an ${element.localName} without its address`)
  return currentAddress(address)
}
