import type { Id } from './id'
import type { SlideShape } from './presentation'

/**
 * A deck of the courseware library. Its keys are those of the stored format, which follows the
 * presentation program's object model; sizes and positions are in slide pixels.
 */
export interface CollectionDeck {
  id?: Id
  Title?: string
  Version?: string
  Language?: string
  Width: number
  Height: number
  /** The slides carry pictures made at export. */
  HasCover?: boolean
  /** Counted from 1. */
  Masters?: DeckMaster[]
  Fonts?: DeckFont[]
  Slides: DeckSlide[]
}

export interface DeckMaster {
  Shapes: DeckShape[]
  /** Counted from 1. */
  Layouts: DeckLayout[]
}

export interface DeckLayout {
  DropMasterShapes?: boolean
  Shapes: DeckShape[]
}

export interface DeckFont {
  FontFamily?: string
  FontKey?: string
  /** Address without its extension. */
  FontFile: string
}

export interface DeckSlide {
  SlideID?: Id
  SlideIndex?: number
  Width?: number
  Height?: number
  rate?: number
  Cover?: string
  Thumbnail?: string
  Covers?: SlideShape[]
  Background?: DeckBackground
  MasterIndex?: number
  LayoutIndex?: number
  ClickCount?: number
  EffectCount?: number
  SlideEffect?: unknown
  Shapes: DeckShape[]
  HyperLinks?: (DeckHyperLink | null)[]
  Problem?: DeckProblem
  ProblemBodys?: DeckShape[]
}

export interface DeckBackground {
  /** "FillSolid": `Data` is a colour; anything else: the address of a picture. */
  Type: string
  Data: string
  Transparency?: number
}

export interface DeckBox {
  Left: number
  Top: number
  Width: number
  Height: number
  ZOrderPosition?: number
  Rotation?: number
}

export interface DeckShape extends DeckBox {
  ID?: Id
  ShapeID?: Id
  URL?: string
  FontSize?: number
  /** `Visble` is how the format spells it. */
  Fill?: { Visble?: boolean; Transparency?: number; BackColor?: string }
  Line?: { Visble?: boolean; Weight?: number; BackColor?: string; DashStyle?: string }
  Shadow?: { Style?: string; OffsetX?: number; OffsetY?: number; Blur?: number; ForeColor?: string }
  Orientation?: string
  Paragraphs?: DeckParagraph[]
  ShapeEffects?: DeckEffect[]
  playurl?: string | { quality20?: string }
  /** The fallback sources. */
  playurls?: string | { quality10?: string[] }
  file_title?: string
  ShapeType?: number | string
  Type?: number | string
}

export interface DeckParagraph {
  Bound: DeckBox
  ParagraphNumber?: number
  Number?: number
  Type?: string
  Style?: string
  BulletHtml?: string
  BulletBound?: DeckBox
  SpaceBefore?: number
  SpaceAfter?: number
  SpaceWithin?: number
  Lines: DeckLine[]
}

export interface DeckLine {
  Bound: DeckBox
  Html: string
}

export interface DeckHyperLink {
  Bounds: DeckBox[]
  Address?: string
  SlideId?: number
  SlideIndex?: number
}

export interface DeckEffect {
  EffectType: string
  /** 0 none, 1 emphasis, 2 entry, 3 exit. */
  EffectCategory?: number
  EffectClickIndex?: number
  ParagraphEffect?: boolean
  ParagraphNumber?: number
  TriggerType?: string
  /** Seconds. */
  TriggerDelayTime?: number
  Duration?: number
}

export interface DeckProblem {
  /** Name of a problem type, such as "MultipleChoice". */
  Type: string
  Answer?: string
  Score?: number
  HalfScore?: number
  Bullets?: (DeckBox & { Label: string; Contents?: DeckShape[] })[]
  Blanks?: {
    Num: number
    Score?: number
    Answers: string[]
    FuzzyMatch?: boolean
    CaseSensitive?: boolean
  }[]
  OrderInsensitive?: boolean
  Anonymous?: boolean
  VoiceAllowed?: boolean
  HasRemark?: boolean
  Remark?: string
  RemarkRich?: unknown
  Submit?: DeckBox
  from?: number
}
