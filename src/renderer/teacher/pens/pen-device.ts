import { bridge } from '@/renderer/common/bridge'
import { ref } from 'vue'

/** The deployment names no pen SDK, or it did not start. */
export const isPenDeviceMissing = ref(false)

export async function startPenDevice(): Promise<void> {
  try {
    isPenDeviceMissing.value = !(await bridge.invoke('start-digital-pens'))
  } catch (error) {
    console.error('start-digital-pens:', error)
    isPenDeviceMissing.value = true
  }
}

export function stopPenDevice(): void {
  bridge.send('stop-digital-pens')
  isPenDeviceMissing.value = false
}
