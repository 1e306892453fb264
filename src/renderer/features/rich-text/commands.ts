/*
 * Turns a named command and its string value into ProseMirror transactions. `execCommand` looks
 * the name up in `handlers`, and the handler reads the editor's state and dispatches. Several
 * handlers first widen an empty selection, which is a dispatch of its own, so they have to read
 * `editor.state` again afterwards. Links differ: a caret inside one acts on that link's whole
 * extent.
 */
import type { RichTextCommand } from '@/renderer/common/bus-messages'
import { toggleMark, wrapIn } from 'prosemirror-commands'
import type { Attrs, MarkType } from 'prosemirror-model'
import { TextSelection, type Command, type EditorState } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { schema } from './schema'

/**
 * `state` must be current after every dispatch, and `dispatch` must work detached from its object,
 * as it does on an `EditorView`.
 */
type Editor = Pick<EditorView, 'state' | 'dispatch'>

const { marks, nodes } = schema

/** Selects the text and not the paragraphs around it, so that what replaces it keeps size, colour and alignment. */
export const selectAll: Command = ({ doc, tr }, dispatch) => {
  // For a single paragraph with the text ab, the ends 0 and 4 lie outside it, and `between` moves
  // them inward to 1 and 3.
  dispatch?.(tr.setSelection(TextSelection.between(doc.resolve(0), doc.resolve(doc.content.size))))
  return true
}

const run = (editor: Editor, command: Command) => command(editor.state, editor.dispatch)

/** An empty selection stands for the whole text. */
function widen(editor: Editor): void {
  if (editor.state.selection.empty) run(editor, selectAll)
}

function addMark(editor: Editor, type: MarkType, attrs: Attrs): void {
  widen(editor)
  // Read only after widening, because that dispatch has replaced the state and a transaction made
  // from the old one could no longer be applied.
  const { selection, tr } = editor.state
  const mark = type.create(attrs)
  // Still empty when there is no text yet.
  editor.dispatch(selection.empty ? tr.addStoredMark(mark) : tr.addMark(selection.from, selection.to, mark))
}

function toggleWidened(editor: Editor, type: MarkType, attrs?: Attrs): void {
  widen(editor)
  run(editor, toggleMark(type, attrs))
}

function align({ state, dispatch }: Editor, value: string): void {
  const { doc, selection, tr } = state
  doc.nodesBetween(selection.from, selection.to, (node, position) => {
    if (node.type !== nodes.paragraph || node.attrs.align === value) return
    // Setting an attribute changes no sizes, so positions found in the old document stay valid for
    // the steps that follow.
    tr.setNodeAttribute(position, 'align', value)
  })
  dispatch(tr)
}

function clear(editor: Editor): void {
  widen(editor)
  const { selection, tr } = editor.state
  editor.dispatch(tr.removeMark(selection.from, selection.to))
}

/** The extent of the one link that holds the whole selection. */
function linkAround({ doc, selection }: EditorState): { from: number; to: number } | undefined {
  const linkAt = (position: number) => marks.link.isInSet(doc.nodeAt(position)?.marks ?? [])
  const link = linkAt(selection.from)
  if (!link) return undefined
  // `eq` compares the attributes too, so a neighbouring link with another address ends the search.
  const isSameLink = (position: number) => linkAt(position)?.eq(link)

  let { from } = selection
  let to = from
  while (from > 0 && isSameLink(from - 1)) from--
  while (to < doc.content.size && isSameLink(to)) to++
  // With a link from 2 to 5, a caret at 3 gives 2 and 5, while a selection from 4 to 6 runs past
  // its end and gives nothing.
  return to > selection.to ? { from, to } : undefined
}

function hasLink({ doc, selection, storedMarks }: EditorState): boolean {
  if (!selection.empty) return doc.rangeHasMark(selection.from, selection.to, marks.link)
  return Boolean(marks.link.isInSet(storedMarks ?? selection.$from.marks()))
}

function link(editor: Editor, address: string): void {
  const { state } = editor
  const attrs = { href: address, title: address }
  const addLink = ({ from, to }: { from: number; to: number }) =>
    editor.dispatch(state.tr.addMark(from, to, marks.link.create(attrs)))

  const around = linkAround(state)
  if (around) {
    if (address) addLink(around)
    else editor.dispatch(state.tr.removeMark(around.from, around.to, marks.link))
  } else if (hasLink(state)) {
    if (address) addLink(state.selection)
    else run(editor, toggleMark(marks.link))
  } else if (address) toggleWidened(editor, marks.link, attrs)
}

type Handler = (editor: Editor, value: string) => void

/**
 * A missing value arrives as an empty string. `link` goes without this guard because an empty
 * address removes a link.
 */
const needsValue =
  (handler: Handler): Handler =>
  (editor, value) => {
    if (value) handler(editor, value)
  }

const handlers: Record<string, Handler> = {
  fontname: needsValue((editor, fontname) => addMark(editor, marks.fontname, { fontname })),
  fontsize: needsValue((editor, fontsize) => addMark(editor, marks.fontsize, { fontsize })),
  color: needsValue((editor, color) => addMark(editor, marks.forecolor, { color })),
  backcolor: needsValue((editor, backcolor) => addMark(editor, marks.backcolor, { backcolor })),
  bold: editor => toggleWidened(editor, marks.strong),
  em: editor => toggleWidened(editor, marks.em),
  underline: editor => toggleWidened(editor, marks.underline),
  strikethrough: editor => toggleWidened(editor, marks.strikethrough),
  // Not widened: at a caret this changes only the stored marks, so just the text entered next is
  // affected.
  subscript: editor => run(editor, toggleMark(marks.subscript)),
  superscript: editor => run(editor, toggleMark(marks.superscript)),
  code: editor => run(editor, toggleMark(marks.code)),
  blockquote: editor => run(editor, wrapIn(nodes.blockquote)),
  align: needsValue(align),
  clear,
  link,
  insert: needsValue(({ state, dispatch }, text) => dispatch(state.tr.insertText(text))),
}

/** Applies a formatting command. An unknown one does nothing. */
export function execCommand(editor: Editor, { command, value = '' }: RichTextCommand): void {
  // Own keys only, or a name such as `constructor` would find an inherited function and call it.
  if (Object.hasOwn(handlers, command)) handlers[command]!(editor, value)
}
