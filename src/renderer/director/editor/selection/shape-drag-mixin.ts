/*
 * Runs the mouse gestures that move or resize the selected shape. A press hands `follow` two
 * functions: one computes the box for a given travel, the other stores the final result. `follow`
 * listens on the window until the release, draws each box through inline styles, and then restores
 * those styles before the store is updated. One gesture runs at a time, and `stopGesture` ends it
 * early without storing anything.
 */
import { ShapeType } from '@/shared/director-constants'
import type { DirectorShape } from '@/shared/records/director'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'
import { useEditor } from '../session/use-editor'
import { resized, type Anchor, type Box, type Offset } from './geometry'

/** Shape ids repeat on other slides, so only the canvas and the current slide's thumbnail count. */
function markedElements(id: string): HTMLElement[] {
  const places = ':is(.director-editor-canvas, .slide-entry[aria-current="true"])'
  // The id is escaped so that none of its characters can end the quoted value and spoil the
  // selector.
  return [...document.querySelectorAll<HTMLElement>(`${places} .J_shape[data-id="${CSS.escape(id)}"]`)]
}

/**
 * Moves and resizes the selected shape. While the pointer moves only the drawn elements follow it; the store gets
 * the result at the release.
 */
export function shapeDragMixin(shape: () => DirectorShape) {
  const { state, dispatch } = useStore()
  const editor = useEditor()
  let stopGesture: (() => void) | undefined
  // The listeners sit on the window and would otherwise outlive the component in the middle of a
  // drag.
  onScopeDispose(() => stopGesture?.())

  function follow(press: MouseEvent, boxAt: (offset: Offset) => Box, onEnd: (offset: Offset) => void): void {
    stopGesture?.()
    const { pageX: startX, pageY: startY } = press
    const { id, left: startLeft, top: startTop } = shape()
    // The inline sizes are noted before the preview overwrites them, so that they can be put back
    // at the end.
    const elements = markedElements(id).map(({ style }) => ({
      style,
      width: style.width,
      height: style.height,
    }))
    const listening = new AbortController()

    function getOffset({ pageX, pageY }: MouseEvent): Offset {
      // Turns screen pixels into slide units: at a scale of 0.5, a travel of 30 pixels is 60
      // units. A scale of 0 counts as 1, which avoids a division by zero.
      const scale = state.director.canvasScale || 1
      return { offsetX: (pageX - startX) / scale, offsetY: (pageY - startY) / scale }
    }

    function preview(event: MouseEvent): void {
      event.preventDefault()
      const box = boxAt(getOffset(event))
      for (const { style, height } of elements) {
        style.willChange = 'translate'
        // The shift is counted from the box at the press. Dragging the west edge 10 units to the
        // right moves left from 100 to 110 and gives a shift of 10px.
        style.translate = `${box.left - startLeft}px ${box.top - startTop}px`
        style.width = `${box.width}px`
        // A text is as high as its lines.
        if (height) style.height = `${box.height}px`
      }
    }

    function resetTransform(): void {
      listening.abort()
      stopGesture = undefined
      for (const { style, width, height } of elements) {
        Object.assign(style, { width, height, translate: '', willChange: '' })
      }
      // Moving a text hides the toolbar, and it has to return however the gesture ends.
      if (!state.director.showEditorToolbar) dispatch('director/setShowEditorToolbar', true)
    }

    function release(event: MouseEvent): void {
      // Comes before the store update. If the preview's shift stayed, it would be added to the new
      // position and the shape would appear twice as far away.
      resetTransform()
      onEnd(getOffset(event))
      editor.addSnapshot()
    }

    stopGesture = resetTransform
    window.addEventListener('mousemove', preview, { signal: listening.signal })
    window.addEventListener('mouseup', release, { signal: listening.signal })
  }

  const updateShapePosition = (props: Partial<Box>) =>
    dispatch('director/updateShape', { id: shape().id, props })

  function handleMoveStart(press: MouseEvent): void {
    if (press.button !== 0) return
    const { left, top, width, height, type } = shape()
    function handleMove({ offsetX, offsetY }: Offset): Box {
      if (type === ShapeType.TEXT && state.director.showEditorToolbar)
        dispatch('director/setShowEditorToolbar', false)
      return { left: left + offsetX, top: top + offsetY, width, height }
    }
    function handleMoveEnd({ offsetX, offsetY }: Offset): void {
      // A click without travel writes no position to the store.
      if (offsetX || offsetY) updateShapePosition({ left: left + offsetX, top: top + offsetY })
    }
    follow(press, handleMove, handleMoveEnd)
  }

  function handleAnchorMousedown(press: MouseEvent, direction: Anchor): void {
    if (press.button !== 0) return
    // Each box is computed from the one at the press, not from the last preview. Dragging an edge
    // past the limit and back therefore restores the size.
    const start = shape()
    const handleResize = (offset: Offset) => resized(start, direction, offset)
    const handleResizeEnd = (offset: Offset) => updateShapePosition(handleResize(offset))
    follow(press, handleResize, handleResizeEnd)
  }

  return { handleMoveStart, handleAnchorMousedown }
}
