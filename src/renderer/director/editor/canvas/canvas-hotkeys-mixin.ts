/*
 * Turns key presses in the editor into undo, a change of slide or the removal of the selected
 * shape. `onEditorKey` delivers the key in upper case, `mapKeyCode` picks an action for it, and
 * the listener runs that action.
 */
import { useStore } from '@/store'
import type { ShallowRef } from 'vue'
import { DirectorKeys } from '@/shared/director-constants'
import { hasModifier, onEditorKey } from '../keyboard'
import { useEditor } from '../session/use-editor'

/** Undo works everywhere in the editor; the other keys only while the canvas itself has the focus. */
export function canvasHotkeysMixin(canvas: Readonly<ShallowRef<HTMLElement | null>>): void {
  const { state, dispatch } = useStore()
  const editor = useEditor()

  /** The rest of a card's group stays, without its links to the removed shape. */
  function removeShape(): void {
    const { activeShapeId, currSlide } = state.director
    // The selected id may be missing from the current slide; then nothing is changed and no
    // snapshot is taken.
    if (!currSlide?.shapes.some(({ id }) => id === activeShapeId)) return
    for (const { id, association, fields } of currSlide.shapes) {
      if (association === activeShapeId)
        dispatch('director/updateShape', { id, props: { association: undefined } })
      // A shape without `fields` compares undefined with undefined and is left alone. Four entries
      // of which one names the removed shape become three, and only then is the store updated.
      const kept = fields?.filter(({ shapeId }) => shapeId !== activeShapeId)
      if (kept?.length !== fields?.length) dispatch('director/updateShape', { id, props: { fields: kept } })
    }
    dispatch('director/deleteShape', activeShapeId)
    editor.addSnapshot()
  }

  const prevSlide = () => editor.selectSlide(state.director.slideIndex - 1)
  const nextSlide = () => editor.selectSlide(state.director.slideIndex + 1)

  const actions = new Map<string, () => void>([
    [DirectorKeys.DELETE, removeShape],
    [DirectorKeys.UP, prevSlide],
    [DirectorKeys.LEFT, prevSlide],
    [DirectorKeys.DOWN, nextSlide],
    [DirectorKeys.RIGHT, nextSlide],
  ])

  function mapKeyCode(key: string, event: KeyboardEvent): (() => unknown) | undefined {
    // Tested before the focus, which is what lets undo work outside the canvas.
    if (key === DirectorKeys.Z && hasModifier(event)) return editor.undo
    const enableHotkeys = document.activeElement === canvas.value
    return enableHotkeys ? actions.get(key) : undefined
  }

  onEditorKey((key, event) => {
    const action = mapKeyCode(key, event)
    if (!action) return
    // Reached only when the key has an action, so other keys keep their usual effect in the
    // browser.
    event.preventDefault()
    action()
  })
}
