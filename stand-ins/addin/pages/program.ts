import { shallowRef } from 'vue'
import type { AddinState, Button, ButtonOptions } from '../state'

/** The program's state as it changes. */
export const state = shallowRef<AddinState>()
new EventSource('/events').onmessage = ({ data }) => (state.value = JSON.parse(data as string) as AddinState)

export function press(button: Button, options: ButtonOptions = {}): void {
  const body = JSON.stringify({ button, ...options })
  void fetch('/press', { method: 'POST', headers: { 'Content-Type': 'application/json' }, body })
}

export const pictureOf = (slide: number, step: number, presentation = 0) =>
  `/slides/${slide}-${step}.svg?presentation=${presentation}&edition=${state.value?.title}${state.value?.edition}`

const systemLanguage = new URLSearchParams(location.search).get('lang') ?? 'zh-CN'

/** The add-in speaks the client's language, which it learns once a teacher has signed in. */
export const say = (chinese: string, english: string) =>
  (state.value?.settings.lang ?? systemLanguage) === 'zh-CN' ? chinese : english
