/*
 * Reads from the editor's state what a toolbar shows, without changing anything. Marks come from a
 * single node beside the start of the selection, alignment and quote from the blocks around it,
 * and values that are not set fall back to a default.
 */
import type { RichtextAttrs } from '@/shared/records/director'
import type { Mark } from 'prosemirror-model'
import type { EditorState } from 'prosemirror-state'
import { schema } from './schema'

function marksAtCursor({ doc, selection: { from } }: EditorState): readonly Mark[] {
  // The node after the position is preferred. At the end of a paragraph there is none, so the one
  // before it is taken.
  const node = doc.nodeAt(from) ?? (from > 0 ? doc.nodeAt(from - 1) : null)
  // A position just before a paragraph yields the block itself, whose last child then supplies the
  // marks. An empty paragraph has none to supply.
  return (node?.lastChild ?? node)?.marks ?? []
}

function alignment({ doc, selection }: EditorState): string {
  let align = ''
  // The first alignment that is set wins: with none on the first touched paragraph and right on
  // the second, the result is right.
  doc.nodesBetween(selection.from, selection.to, node => {
    align ||= node.attrs.align ?? ''
  })
  return align || 'left'
}

function isInQuote({ selection: { $from } }: EditorState): boolean {
  for (let depth = $from.depth; depth > 0; depth--) {
    if ($from.node(depth).type === schema.nodes.blockquote) return true
  }
  return false
}

/** The formatting at the cursor, as the toolbar shows it. */
export function getTextAttrs(
  state: EditorState,
  defaults: { color: string; fontname: string },
): RichtextAttrs {
  const marks = marksAtCursor(state)
  const find = (name: string) => marks.find(({ type }) => type.name === name)
  return {
    bold: Boolean(find('strong')),
    em: Boolean(find('em')),
    underline: Boolean(find('underline')),
    strikethrough: Boolean(find('strikethrough')),
    superscript: Boolean(find('superscript')),
    subscript: Boolean(find('subscript')),
    code: Boolean(find('code')),
    color: find('forecolor')?.attrs.color ?? defaults.color,
    backcolor: find('backcolor')?.attrs.backcolor ?? '#000',
    fontsize: find('fontsize')?.attrs.fontsize ?? '20px',
    fontname: find('fontname')?.attrs.fontname ?? defaults.fontname,
    link: find('link')?.attrs.href ?? '',
    align: alignment(state),
    // The schema has no lists.
    bulletList: false,
    orderedList: false,
    blockquote: isInQuote(state),
  }
}
