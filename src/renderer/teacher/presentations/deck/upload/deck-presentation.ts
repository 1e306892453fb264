/** Maps a deck to the presentation that the service keeps. The pictures follow later. */
import { ProblemType, SlideStatus } from '@/shared/constants'
import type { CollectionDeck, DeckProblem, DeckShape, DeckSlide } from '@/shared/records/collection'
import { mediaShapeType, type Presentation, type Slide, type SlideShape } from '@/shared/records/presentation'
import type { Box, SlideProblem } from '@/shared/records/problem'
import { hundredths } from '@/shared/score'

export const presentationOf = (deck: CollectionDeck): Presentation => ({
  title: deck.Title,
  version: deck.Version,
  width: deck.Width,
  height: deck.Height,
  slides: deck.Slides.map((slide, index) => slideOf(slide, index, Boolean(deck.HasCover && slide.Thumbnail))),
})

/**
 * `hasCovers` is decided for each slide: the deck must have covers and the slide a thumbnail.
 * Without them `Cover` serves as the thumbnail, and only the first slide also keeps it as its
 * cover. The empty `key` is what makes `uploadSlides` treat the slide as still to be uploaded.
 */
function slideOf(slide: DeckSlide, index: number, hasCovers: boolean): Slide {
  const media = (slide.Shapes ?? []).flatMap(mediaShapeOf)
  return {
    slideId: slide.SlideID,
    key: '',
    cover: (hasCovers || index === 0 ? slide.Cover : '') ?? '',
    thumbnail: hasCovers ? slide.Thumbnail : slide.Cover,
    shapes: media.length > 0 ? media : ((hasCovers ? slide.Covers : undefined) ?? []),
    status: SlideStatus.INIT,
    clickCount: slide.ClickCount ?? 0,
    ...(slide.Problem && { problem: problemOf(slide.Problem, slide.ProblemBodys) }),
  }
}

/**
 * Gives a list of one or none, so that `flatMap` drops the shapes that aren't media. One match is
 * enough for `slideOf` to leave out the step pictures.
 */
function mediaShapeOf(shape: DeckShape): SlideShape[] {
  const { URL = '', Top, Left, Width, Height, ZOrderPosition = 0, Rotation = 0 } = shape
  if (!/lumo:\/\/ov(video|audio)\/id\//.test(URL)) return []
  const PPTShapeId = shape.ID ?? shape.ShapeID ?? ''
  return [
    { PPTShapeId, PPTShapeType: mediaShapeType, URL, Top, Left, Width, Height, ZOrderPosition, Rotation },
  ]
}

/**
 * The conditional spreads leave a key out altogether where the deck has no such part, instead of
 * setting it to undefined. Without `bodies` the body is a fixed text, while an empty list gives an
 * empty body.
 */
export function problemOf(problem: DeckProblem, bodies?: DeckShape[]): SlideProblem {
  const { Type, Answer, HalfScore, Bullets, Blanks, Remark, RemarkRich, Submit } = problem
  const problemType = ProblemType[Type as keyof typeof ProblemType]
  // Points stay in `Score` and go as hundredths into `score`: 1.15 gives 1.15 and 115. A missing
  // or non-numeric score counts as 0.
  const Score = Number(problem.Score) || 0
  return {
    problemType,
    answer: answerOf(problemType, String(Answer ?? '')),
    Score,
    score: hundredths(Score),
    ...(HalfScore != null && { HalfScore: Number(HalfScore), halfScore: hundredths(Number(HalfScore)) }),
    body: bodies ? textOf(bodies) : '题目内容',
    from: problem.from ?? 0,
    ...(Bullets && {
      bullets: Bullets.map(bullet => ({ label: bullet.Label, ...boxOf(bullet), Contents: bullet.Contents })),
      options: Bullets.map(({ Label, Contents }) => ({ key: Label, value: textOf(Contents ?? []) })),
    }),
    ...(problemType === ProblemType.Polling && {
      pollingCount: Number(Answer),
      anonymous: problem.Anonymous ?? false,
    }),
    ...(Blanks && {
      orderInsensitive: problem.OrderInsensitive,
      blanks: Blanks.map(blank => ({
        num: blank.Num,
        Score: blank.Score,
        score: hundredths(Number(blank.Score) || 0),
        answers: blank.Answers,
        fuzzyMatch: blank.FuzzyMatch,
        caseSensitive: blank.CaseSensitive,
      })),
    }),
    ...(problemType === ProblemType.ShortAnswer && { VoiceAllowed: problem.VoiceAllowed }),
    hasRemark: problem.HasRemark ?? false,
    ...(Remark && { remark: Remark }),
    ...(RemarkRich != null && { remarkRich: recased(RemarkRich) as SlideProblem['remarkRich'] }),
    ...(Submit && { submit: boxOf(Submit) }),
  }
}

/**
 * Splits by type: a fill-in answer "2;0.5" becomes "2" and "0.5", a choice "AC" becomes "A" and
 * "C". For a poll `Answer` holds a number, which `problemOf` puts into `pollingCount`, so the list
 * stays empty.
 */
function answerOf(type: ProblemType, answer: string): string[] {
  if (!answer || type === ProblemType.ShortAnswer || type === ProblemType.Polling) return []
  return type === ProblemType.FillBlank ? answer.split(';') : [...answer]
}

const boxOf = ({ Width, Height, Left, Top }: DeckShape): Box => ({
  width: Width,
  height: Height,
  left: Left,
  top: Top,
})

/**
 * The lines are joined with nothing in between, so "x" and "y" give "xy". Shapes without
 * paragraphs and lines without `Html` add nothing.
 */
const textOf = (shapes: DeckShape[]): string =>
  shapes
    .flatMap(shape => shape.Paragraphs ?? [])
    .flatMap(paragraph => paragraph.Lines ?? [])
    .map(line => line.Html ?? '')
    .join('')

/**
 * Lowering just the first letter would turn `URL` into "uRL", so these two are lowered whole. That
 * holds for the full key only: `FontSize` becomes "fontSize" and `SlideID` "slideID".
 */
const recasedKey = (key: string) =>
  /^(url|id)$/i.test(key) ? key.toLowerCase() : key.charAt(0).toLowerCase() + key.slice(1)

/**
 * Renames keys at every depth and keeps the order of arrays. Null needs its own check, because its
 * `typeof` is "object" too.
 */
function recased(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(recased)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, inner]) => [recasedKey(key), recased(inner)]))
}
