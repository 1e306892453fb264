/** A problem of the exercise library as a slide, with the pictures that the client has left as files. */
import { ProblemType } from '@/shared/constants'
import type { AddinProblem } from '@/shared/records/addin'
import { ExerciseType, type LibraryProblem } from '@/shared/records/exercise'
import { readFileSync } from 'node:fs'
import { extname } from 'node:path'
import { escapeText, page, text } from '../deck/drawing'
import { optionBadge, submit, submitButton } from '../deck/problem-slides'

/**
 * Both records are keyed by the number in the text's markers, so the entry "3" of ImagePath
 * belongs to #Img:3#.
 */
interface SentProblem extends LibraryProblem {
  ImagePath: Record<string, { src?: string; width: number; height: number }>
  MediaPath: Record<string, { src?: string }>
}

/**
 * A judgement becomes a single choice, so it is drawn and edited as one.
 */
const typeNames = {
  [ExerciseType.SingleChoice]: 'MultipleChoice',
  [ExerciseType.MultipleChoice]: 'MultipleChoiceMA',
  [ExerciseType.Polling]: 'Polling',
  [ExerciseType.FillBlank]: 'FillBlank',
  [ExerciseType.ShortAnswer]: 'ShortAnswer',
  [ExerciseType.Judgement]: 'MultipleChoice',
} as const

/**
 * The outer group makes split keep the markers: "a#Img:3#b" gives "a", "#Img:3#" and "b".
 */
const marker = /(#(?:Img|Media):\d+#)/g

/** Throws if a file that the problem names is not there. */
export function slideOf(problem: SentProblem): { picture: string; problem: AddinProblem } {
  const images = Object.entries(problem.ImagePath).map(([entry, { src, width, height }]) => {
    const type = src && extname(src) === '.svg' ? 'svg+xml' : 'png'
    // Pictures shrink to fit 300 by 150 but do not grow: 600 by 200 gets the smaller of 0.5 and
    // 0.75 and becomes 300 by 100. A size of 0 counts as the full limit.
    const scale = Math.min(1, 300 / (width || 300), 150 / (height || 150))
    const size = { width: (width || 300) * scale, height: (height || 150) * scale }
    return [
      entry,
      { ...size, data: src && `data:image/${type};base64,${readFileSync(src, 'base64')}` },
    ] as const
  })
  // Media are not drawn. Reading them serves to throw if a file is missing.
  for (const { src } of Object.values(problem.MediaPath)) if (src) readFileSync(src)
  const imageOf = new Map(images)

  // The baseline of the next line. The body and the options share it, so each starts where the one
  // before has ended.
  let top = 150
  let content = ''
  // Appends text and pictures in their order and moves the baseline down after each, by 28 for a
  // line and by the height plus 12 for a picture.
  function write(marked: string, left: number): void {
    for (const piece of marked.split(marker)) {
      const [, kind, entry = ''] = /^#(Img|Media):(\d+)#$/.exec(piece) ?? []
      const image = kind === 'Img' && imageOf.get(entry)
      if (image) {
        // An image is placed by its upper edge and text by its baseline, hence the 20 less.
        content += `<image x="${left}" y="${top - 20}" width="${image.width}" height="${image.height}" href="${image.data}"/>`
        top += image.height + 12
      } else if (piece.trim()) {
        // A marker without a picture to draw, such as one for media, becomes a note sign. Other
        // text is cut after 44 characters.
        for (const line of (kind ? '♪' : piece.trim()).match(/.{1,44}/gsu)!) {
          content += text(left, top, escapeText(line), { size: 20 })
          top += 28
        }
      }
    }
  }
  write(problem.Body ?? '', 60)
  const type = typeNames[problem.ProblemType]
  // The badge's place is fixed before write moves the baseline. After a body of one line the
  // baseline is 178, so the first badge is at 157. A one-line option then moves it to 206, and the
  // gap of 6 puts the next badge at 191.
  const bullets = problem.Options?.map(({ value }, n) => {
    const bullet = { label: 'ABCDEF'[n]!, left: 60, top: top - 21, width: 28, height: 28 }
    content += optionBadge(bullet, ProblemType[type])
    write(value, 100)
    top += 6
    return bullet
  })

  // The record takes the forms that the authoring macros use: the answer as joined letters, or the
  // number of votes for a poll, and the blanks as JSON text.
  return {
    picture: page('题库习题', 'From the library', content + submitButton),
    problem: {
      ...{
        type,
        problemType: type,
        score: 1,
        hasRemark: Boolean(problem.HasRemark),
        remark: problem.Remark?.replace(marker, ''),
      },
      answer: type === 'Polling' ? String(problem.PollingCount ?? 1) : (problem.Answer ?? []).join(''),
      ...(bullets && { bullets }),
      submit,
      ...(problem.Blanks && {
        blanks: JSON.stringify(problem.Blanks.map(({ Answers }, n) => ({ Num: n + 1, Score: 1, Answers }))),
      }),
    },
  }
}
