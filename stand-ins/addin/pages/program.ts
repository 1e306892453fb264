import { shallowRef } from 'vue'
import type { AddinState, Button, ButtonOptions } from '../state'

/** The program's state as it changes. */
export const state = shallowRef<AddinState>()
new EventSource('/events').onmessage = ({ data }) => (state.value = JSON.parse(data as string) as AddinState)

export function press(button: Button, options: ButtonOptions = {}): void {
  const body = JSON.stringify({ button, ...options })
  void fetch('/press', { method: 'POST', headers: { 'Content-Type': 'application/json' }, body })
}

export const pictureOf = (slide: number, step: number) =>
  `/slides/${slide}-${step}.svg?${state.value?.edition ?? 0}`

/** The add-in speaks the client's language. */
export const say = (chinese: string, english: string) =>
  state.value?.settings.lang === 'en-US' ? english : chinese
