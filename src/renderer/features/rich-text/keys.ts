import type { RichTextCommand } from '@/renderer/common/bus-messages'
import { baseKeymap, chainCommands, liftEmptyBlock, newlineInCode, splitBlockAs } from 'prosemirror-commands'
import { keymap } from 'prosemirror-keymap'
import type { Command, Plugin } from 'prosemirror-state'
import { selectAll } from './commands'
import { schema } from './schema'

/** The new paragraph continues with the alignment and the formatting of the old one. */
const splitParagraph: Command = (state, dispatch) => {
  const marks = state.storedMarks ?? state.selection.$from.marks()
  const split = splitBlockAs(({ type, attrs }) => (type === schema.nodes.paragraph ? { type, attrs } : null))
  return split(state, dispatch && (tr => dispatch(tr.ensureMarks(marks))))
}

const breakLine: Command = (state, dispatch) => {
  const marks = state.storedMarks ?? state.selection.$from.marks()
  dispatch?.(state.tr.replaceSelectionWith(schema.nodes.hard_break.create()).ensureMarks(marks))
  return true
}

/** A second paragraph would land outside the box that a paragraph of a fixed height fills. */
const breakLineInBox: Command = (state, dispatch) =>
  Boolean(state.selection.$from.parent.attrs.height) && breakLine(state, dispatch)

/** The usual editing keys. `format` runs a command as if the toolbar had sent it. */
export function editingKeys(format: (command: RichTextCommand) => void): Plugin {
  const formatWith = (command: string) => () => {
    format({ command })
    return true
  }
  return keymap({
    ...baseKeymap,
    Enter: chainCommands(newlineInCode, breakLineInBox, liftEmptyBlock, splitParagraph),
    'Shift-Enter': breakLine,
    'Mod-a': selectAll,
    'Mod-b': formatWith('bold'),
    'Mod-i': formatWith('em'),
    'Mod-u': formatWith('underline'),
  })
}
