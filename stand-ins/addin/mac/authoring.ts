/** The macros that change slides: the problem editor's, and those that insert something. */
import type { AddinProblem } from '@/shared/records/addin'
import { mediaShapeType } from '@/shared/records/presentation'
import type { Command } from './endpoint-client'
import { slideOf } from './library-problem'
import type { MacAddin } from './mac-addin'

/**
 * A blank as it stands in the problem's JSON text. Its two switches are set as the texts 'True'
 * and 'False', not as booleans.
 */
interface Blank {
  Num: number
  Score: number
  Answers: string[]
  FuzzyMatch: unknown
  CaseSensitive: unknown
}

/** The add-in gets some texts as "\u" escapes alone. */
export const decoded = (text: unknown): string =>
  String(text).replace(/\\u([\da-f]{4})/g, (_, code: string) => String.fromCharCode(parseInt(code, 16)))

export function authoringMacros(addin: MacAddin): Record<string, Command> {
  // The way by which the macros below edit the current slide's problem. It merges the changes into
  // a copy, hands that to the presentation and then reports the edit. A slide without a problem
  // throws before anything has changed.
  function change(changes: Partial<AddinProblem>): void {
    const slide = addin.currentSlide
    if (!slide.problem) throw new Error('The slide has no problem.')
    addin.presentation.change(slide, { problem: { ...slide.problem, ...changes } })
    addin.onEdited()
  }
  // Blanks are stored as JSON text, so each edit parses them, changes the list and writes it back.
  // Numbers are given anew by position afterwards, which keeps them at 1, 2, 3 whatever the edit
  // has done.
  function changeBlanks(edit: (blanks: Blank[]) => void): void {
    const blanks = JSON.parse(addin.currentSlide.problem?.blanks ?? '[]') as Blank[]
    edit(blanks)
    change({ blanks: JSON.stringify(blanks.map((blank, n) => ({ ...blank, Num: n + 1 }))) })
  }
  // Makes a macro whose first parameter is the blank's number and whose others go to the edit:
  // SetBlankScore with 2 and 5 gives the second blank 5 points. An unknown number throws, and
  // nothing is stored.
  const changeBlank =
    <Value>(edit: (blank: Blank, ...values: Value[]) => void) =>
    ([number, ...values]: unknown[]) =>
      changeBlanks(blanks => {
        const blank = blanks[Number(number) - 1]
        if (!blank) throw new Error(`There is no blank ${String(number)}.`)
        edit(blank, ...(values as Value[]))
      })

  // Adds the shape to a new list instead of the old one. The clock gives its id, so two insertions
  // within one millisecond would share it.
  function insertMedia(url: string): void {
    const slide = addin.currentSlide
    const shape = { pptShapeId: Date.now(), pptShapeType: mediaShapeType, url }
    const box = { left: 320, top: 130, width: 576, height: 324 }
    addin.presentation.change(slide, { shapes: [...slide.shapes, { ...shape, ...box }] })
    addin.onEdited()
  }

  return {
    SetScore: ([score]) => change({ score: Number(score) }),
    SetHalfScore: ([halfScore]) => change({ halfScore: Number(halfScore) }),
    // Letters are stored without separators: "A,C" becomes "AC".
    SetAnswer: ([answer]) => change({ answer: String(answer).replaceAll(',', '') }),
    SetRemark: ([hasRemark, remark]) => change({ hasRemark: Boolean(hasRemark), remark: decoded(remark) }),
    // A poll has no right answer, so its answer field holds the number of votes allowed.
    SetPollingCount: ([count]) => change({ answer: String(count) }),
    SetPollingAnonymous: ([anonymous]) => change({ anonymous: Boolean(anonymous) }),
    SetVoiceAllowed: ([voiceAllowed]) => change({ voiceAllowed: Boolean(voiceAllowed) }),
    SetOrderInsensitive: ([is]) => change({ orderInsensitive: is ? 'True' : 'False' }),
    // The next letter follows from the number of options: with two of them, 65 + 2 is the code of
    // C.
    AddOption() {
      const { bullets = [] } = addin.currentSlide.problem ?? {}
      change({ bullets: [...bullets, { label: String.fromCharCode(65 + bullets.length) }] })
    },
    // The type has to change first, because editProblem sends the problem as the slide then holds
    // it.
    SwitchProblemType([type]) {
      change({ type: String(type), problemType: String(type) })
      addin.editProblem(false)
    },
    // The number 0 is a placeholder that changeBlanks replaces with the blank's position.
    AddBlank: () =>
      changeBlanks(blanks =>
        blanks.push({
          ...{ Num: 0, Score: 1, Answers: [] },
          ...{ FuzzyMatch: 'False', CaseSensitive: 'False' },
        }),
      ),
    SetBlankScore: changeBlank((blank, score: number) => (blank.Score = score)),
    SetBlankAnswer: changeBlank<string | number>((blank, number, text) => {
      // Answers are numbered from 1, and a number one past the end adds an answer.
      blank.Answers[Number(number) - 1] = decoded(text)
    }),
    DeleteBlankAnswer: changeBlank((blank, number: number) => blank.Answers.splice(number - 1, 1)),
    SetCaseSensitive: changeBlank((blank, is: boolean) => (blank.CaseSensitive = is ? 'True' : 'False')),
    SetFuzzyMatch: changeBlank((blank, is: boolean) => (blank.FuzzyMatch = is ? 'True' : 'False')),
    SetProblem([text]) {
      const problem = JSON.parse(String(text)) as AddinProblem
      change({ ...problem, answer: problem.answer?.replaceAll(',', '') })
    },

    // The id is looked up before the selection changes, so an unknown one throws and leaves the
    // current slide selected.
    EditProblem([slideid]) {
      const index = addin.presentation.slides.findIndex(({ id }) => id === Number(slideid))
      if (index < 0) throw new Error('There is no such slide.')
      addin.state.slide = index + 1
      addin.editProblem(true)
    },
    // The problem is drawn before the slide is inserted, so a missing file leaves the deck
    // unchanged. A failure is reported to the client with code 1 and does not make the macro
    // itself fail. The picture is set before onEdited, which counts the slide's pictures.
    InsertProb([, text]) {
      try {
        const { picture, problem } = slideOf(JSON.parse(String(text)) as Parameters<typeof slideOf>[0])
        const slide = addin.presentation.insert(addin.state.slide + 1, '', problem)
        slide.pictures = [picture]
        addin.onEdited()
        void addin.post({ op: 'insertprobresult', code: 0, slideid: slide.id })
      } catch (error) {
        console.error('add-in:', (error as Error).message)
        void addin.post({ op: 'insertprobresult', code: 1 })
      }
    },
    // Type 2 is a sound, and other numbers give a video.
    InsertMOOC: ([id, type]) =>
      insertMedia(`lumo://${Number(type) === 2 ? 'ovaudio' : 'ovvideo'}/id/${String(id)}`),
    // The slash belongs to the comparison: without it, deleting 5 would also remove a shape whose
    // address ends in 15.
    DeleteMOOC([id]) {
      const slide = addin.currentSlide
      addin.presentation.change(slide, {
        shapes: slide.shapes.filter(({ url }) => !url.endsWith(`/${String(id)}`)),
      })
      addin.onEdited()
    },
    // Some tags come with the prefix.
    InsertWebVideo: ([tag]) => insertMedia(`lumo://${String(tag).replace('lumo://', '')}`),
  }
}
