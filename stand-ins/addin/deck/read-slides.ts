/** The deck's texts as the add-in reports them, taken from the slides' pictures. */
import type { CoursewareShape, CoursewareSlide, CoursewareSlides } from '@/shared/records/questions'
import { deck, type DeckSlide } from './deck'
import { masterFontSize, plainText, textElements, type DrawnText } from './drawing'

function shapeOf({ x, y, size, bold, centred, content }: DrawnText, ID: number): CoursewareShape {
  const Text = plainText(content)
  // The width is an estimate: signs beyond Latin-1 count as a full font size, others as half. At
  // size 20, two Chinese characters and two digits make 40 + 20 = 60.
  const Width = [...Text].reduce((sum, sign) => sum + (sign > 'ÿ' ? size : size / 2), 0)
  // The drawn y is the text's baseline, so the top lies 0.9 of the size higher: y 170 at size 28
  // gives 145. Centred text has its middle at x and starts half a width to the left.
  return {
    ...{ ID, Type: 'msoTextBox', ShapeType: 'msoShapeRectangle', FontSize: size },
    ...{ Top: Math.round(y - size * 0.9), Left: centred ? x - Width / 2 : x, Width, Height: size * 1.2 },
    Paragraphs: [{ IndentLevel: 1, Lines: [{ Texts: [{ Text, Font: { Bold: bold, RGB: 0 } }] }] }],
  }
}

function readSlide({ pictures, problem, note }: DeckSlide, n: number): CoursewareSlide {
  // Footers belong to the slide master.
  const texts = textElements(pictures.at(-1)!).filter(({ size }) => size > masterFontSize)
  // IDs follow the order of the texts left after the filter, starting at 2.
  const shapes = texts.map((text, index) => ({ text, shape: shapeOf(text, index + 2) }))
  const shapesFor = (isWanted: (text: DrawnText) => unknown) =>
    shapes.filter(({ text }) => isWanted(text)).map(({ shape }) => shape)
  const slide = { SlideIndex: n + 1, SlideID: 256 + n, ...(note && { note }) }
  // A slide without a problem reports all of these texts as plain shapes.
  if (!problem) return { ...slide, Shapes: shapesFor(() => true) }

  // The add-in leaves out what it has drawn itself: labels, score and button.
  const options = (problem.options ?? []).map(({ value }) => value)
  // Position tells the heading, since body lines start at y 170. A body line is found by its text
  // within the joined body, and each option takes the first text equal to its value, even if
  // another one repeats it.
  return {
    ...slide,
    Shapes: shapesFor(({ x, y }) => x === 60 && y <= 100),
    ProblemBodys: shapesFor(({ content }) => problem.body?.includes(plainText(content))),
    Problem: {
      Bullets: options.map(value => ({
        Contents: shapesFor(({ content }) => plainText(content) === value).slice(0, 1),
      })),
    },
  }
}

export const readDeck = (slides = deck.slides): CoursewareSlides => ({
  Title: deck.title,
  Width: deck.width,
  Height: deck.height,
  Slides: slides.map(readSlide),
})
