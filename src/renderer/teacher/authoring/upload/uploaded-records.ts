/** Turns what the add-in exported into the records that the service's libraries take. */
import { isHtml } from '@/renderer/common/markup'
import type {
  UploadedDeck,
  UploadedPaper,
  UploadedProblem,
  UploadedShape,
} from '@/shared/endpoints/uploaded-decks'
import type { AddinProblem, LibsDeck, LibsPaper, LibsShape, LibsSlide } from '@/shared/records/addin'
import type { Id } from '@/shared/records/id'
import type { Box } from '@/shared/records/problem'
import { isTrue } from '../problem/edited-problem'

/**
 * Both records spread the sender into their top level, so these property names are the ones that
 * the service gets.
 */
export interface Sender {
  UserID?: Id
  /** The session. */
  Auth: string
}

const format = { Version: '5.3', Language: 'zh-CN' }

/**
 * Without `Masters` the key is left out, while missing `Slides` give an empty list. A master
 * without layouts gets one empty layout. Each slide repeats the deck's size, and an empty cover or
 * a count of 0 is omitted.
 */
export function deckRecord(
  { Title, Width, Height, Masters, Slides }: LibsDeck,
  sender: Sender,
): UploadedDeck {
  return {
    ...{ Title, Width, Height, ...sender, ...format },
    ...(Masters && {
      Masters: Masters.map(master => ({
        ...master,
        Shapes: master.Shapes ?? [],
        Layouts: (master.Layouts ?? [{}]).map(layout => ({ ...layout, Shapes: layout.Shapes ?? [] })),
      })),
    }),
    Slides: (Slides ?? []).map(slide => ({
      ...{ SlideID: slide.SlideID, SlideIndex: slide.SlideIndex, Width, Height },
      ...(slide.Cover && { Cover: slide.Cover }),
      ...layoutOf(slide),
      Background: backgroundOf(slide),
      ...(slide.ClickCount && { ClickCount: slide.ClickCount }),
      ...(slide.EffectCount && { EffectCount: slide.EffectCount }),
      ...contentOf(slide, true),
    })),
  }
}

export const paperRecord = ({ Title, Width, Height, Slides }: LibsPaper, sender: Sender): UploadedPaper => ({
  ...{ Title, Width, Height, ...sender, ...format },
  Slides: (Slides ?? []).map(slide => contentOf(slide, false)),
})

/**
 * A missing index counts as 0, and 0 and -1 both mean that neither index is sent. So 2 with master
 * 1 gives both, but -1 with master 1 gives nothing.
 */
function layoutOf({ LayoutIndex = 0, MasterIndex }: LibsSlide) {
  if (LayoutIndex === 0 || LayoutIndex === -1) return {}
  return { LayoutIndex, ...(MasterIndex && { MasterIndex }) }
}

/** Without the path of the exported picture, which only this computer knows. */
function backgroundOf({ Background }: LibsSlide) {
  if (!Background) return { Type: 'FillSolid', Data: 'White', Transparency: 0 }
  // The path is taken out under both spellings, and whatever else the background holds passes
  // through in `rest`.
  const { LocalPath: _, localPath: __, Type = '', Data = '', ...rest } = Background
  return { ...rest, Type, Data }
}

/**
 * `isDeck` decides on the two fields that a paper lacks: the shapes' `ShapeEffects` and the
 * problem's `Submit`. An absent problem or shape list leaves its key out.
 */
const contentOf = ({ Problem, Shapes }: LibsSlide, isDeck: boolean): UploadedPaper['Slides'][number] => ({
  ...(Problem && { Problem: problemOf(Problem, isDeck) }),
  ...(Shapes && { Shapes: Shapes.map(shape => shapeOf(shape, isDeck)) }),
})

/**
 * Copies by name, which is what keeps `LocalPath` out. A further field reaches the service only if
 * it is added here.
 */
function shapeOf(shape: LibsShape, isDeck: boolean): UploadedShape {
  const { ID, Top, Left, Width, Height, URL, Rotation, ZOrderPosition, ShapeType, Type, ShapeEffects } = shape
  return {
    ...{ ID, Top, Left, Width, Height, URL, Rotation, ZOrderPosition, ShapeType, Type },
    ...(isDeck && { ShapeEffects }),
  }
}

const boxOf = ({ top = 0, left = 0, width = 0, height = 0 }: Partial<Box>) => ({
  ...{ Top: top, Left: left, Width: width, Height: height },
})

/**
 * The order of the spreads matters: the one for `anonymous` comes after `Type` and replaces it.
 * The conditions test the add-in's own `type`, so that replacement does not affect them. `blanks`
 * has to be valid JSON, since the parse throws otherwise.
 */
function problemOf(problem: AddinProblem, isDeck: boolean): UploadedProblem {
  const { type, answer, score, from = 0, hasRemark = false, remark = '', bullets, submit } = problem
  return {
    ...{ Type: type, Answer: answer, Score: Number(score) || 0, HasRemark: hasRemark, from },
    ...(hasRemark && { Remark: isHtml(remark) ? escapeMarkup(remark) : remark }),
    ...(type === 'ShortAnswer' && { VoiceAllowed: problem.voiceAllowed ?? false }),
    ...(type === 'MultipleChoiceMA' && { HalfScore: Number(problem.halfScore ?? problem.halfscore) || 0 }),
    ...(bullets?.length && {
      Bullets: bullets.map(({ label, ...box }) => ({ Label: label, ...boxOf(box) })),
    }),
    ...(type === 'FillBlank' && {
      OrderInsensitive: isTrue(problem.orderInsensitive),
      ...(problem.blanks && { Blanks: JSON.parse(problem.blanks) as unknown }),
    }),
    ...(problem.anonymous === true && { Type: 'AnonymousPolling', IsAnonymous: true }),
    ...(isDeck && submit && { Submit: boxOf(submit) }),
  }
}

/**
 * The signs go first, or the inserted break tags would be escaped as well. One pass handles every
 * sign, so the ampersand of a new reference is not escaped again. A carriage return with its line
 * feed is matched as a pair and gives one break.
 */
const escapeMarkup = (text: string): string =>
  text.replace(/[&<>"']/g, sign => `&#${sign.charCodeAt(0)};`).replace(/\r\n|\r|\n/g, '<br>')
