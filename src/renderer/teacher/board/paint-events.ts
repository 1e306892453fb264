import { useStore } from '@/store'
import { onScopeDispose } from 'vue'

/** The buttons of the light-sensing board. */
export const PaintButton = {
  newBoard: 1,
  send: 2,
  board: 3,
  up: 4,
  down: 5,
  red: 6,
  blue: 7,
  black: 8,
  confirm: 9,
} as const

/** Handles every press until the calling component unmounts. */
export function onPaintEvent(handle: (code: number) => void): void {
  onScopeDispose(
    useStore().subscribe(({ type, payload }) => {
      if (type === 'setPaintEventMsg' && payload) handle(payload.event)
    }),
  )
}
