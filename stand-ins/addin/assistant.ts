/** The add-in's side of the lesson-prep assistant. */
import { existsSync } from 'node:fs'
import type { Commands } from './addin'
import { deck, otherDeck } from './deck/deck'
import type { PipeClient } from './pipe-client'
import type { ButtonOptions, Program } from './state'

/** The files of the pictures in what the client has put on slides. */
export const pictureFiles = (html: string): string[] =>
  [...html.matchAll(/<img[^>]*? src="([^"]*)"/g)].map(([, path = '']) =>
    path.replaceAll('&quot;', '"').replaceAll('&amp;', '&'),
  )

/**
 * `state` is the add-in's own object, so changes made here show up in its next `change`.
 */
export function assistantSide(program: Program, pipe: PipeClient) {
  const { state } = program

  function selectShape({ shape }: ButtonOptions): void {
    // Remembered even when the assistant is off, because `textsofselectedshapes` asks for it
    // later. Selecting nothing clears it.
    state.selectedText = shape?.text
    const { isAllowed, hasButtons } = state.assistant
    if (!isAllowed || !hasButtons) return
    if (!shape) return pipe.send({ op: 'prepassistantbtns', action: 'hide' })
    // The client gets the shape's edges to place its buttons by. The text is sent only on request.
    const { text: _text, ...edges } = shape
    pipe.send({ op: 'prepassistantbtns', action: 'show', ...edges })
  }

  // Pictures on the web aren't looked up, but a local one must exist. The check comes before any
  // change, so after a failure there is neither a text box nor a `completed` reply.
  function insert(html: string): void {
    const missing = pictureFiles(html).find(path => !/^https?:/.test(path) && !existsSync(path))
    if (missing) throw new Error(`There is no picture at ${missing}.`)
    state.textBoxes.push({ slide: state.slide, html })
    pipe.send({ op: 'inserttextbox', completed: true })
  }

  const commands: Commands = {
    prepassistantpermission: ({ permission, showbtns }) =>
      Object.assign(state.assistant, { isAllowed: permission, hasButtons: showbtns }),
    prepassistant_showbtns: ({ expand }) => (state.assistant.hasButtons = expand),
    prepassistantwnd({ hwnd }) {
      state.assistant.window = hwnd
      program.emit('raise', hwnd)
    },
    closeprepassistantwnd: () => (state.assistant.window = undefined),
    allscreensbounds: () => pipe.send({ op: 'allscreensbounds', screens: program.screens() }),
    // `op` is removed, which leaves the bounds alone for the listener.
    setpptwndpos: ({ op: _op, ...bounds }) => program.emit('place', bounds),
    textsofselectedshapes: ({ action }) =>
      pipe.send({ op: 'textsofselectedshapes', action, texts: state.selectedText ?? '' }),
    inserttextbox: ({ text }) => insert(text),
  }

  // Only the title is in the shared state, so the path is chosen by it. Any title but
  // `otherDeck`'s gets the first deck's path.
  const open = () =>
    pipe.send({
      op: 'prepassistantwnd',
      prespath: state.title === otherDeck.title ? otherDeck.path : deck.path,
      presname: state.title,
      ...program.editView(),
    })

  // The add-in merges both into its own tables.
  return { commands, buttons: { assistant: open, 'select-shape': selectShape } }
}
