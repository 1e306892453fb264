// The icon and the tip of a device's button.
import { i18n } from '@/renderer/ui/i18n'

const { t } = i18n

/**
 * A missing device takes precedence over `isOn`, and `undefined` counts as missing. The icon shows
 * the present state, while the tip names what a click would do: a microphone that is on offers to
 * be turned off.
 */
export function microphoneLook(exists: boolean | undefined, isOn: boolean) {
  if (!exists) return { icon: 'iconmaikefeng-weijianchu', tip: t('teacher.nomicdevice') } as const
  if (isOn) return { icon: 'iconmaikefeng', tip: t('teacher.turnoffmic') } as const
  return { icon: 'iconmaikefengjinyong', tip: t('teacher.turnonmic') } as const
}

export function cameraLook(exists: boolean | undefined, isOn: boolean) {
  if (!exists) return { icon: 'iconshexiangtou-weijianchu', tip: t('teacher.nocameradevice') } as const
  if (isOn) return { icon: 'iconshexiangtou', tip: t('teacher.turnoffcamera') } as const
  return { icon: 'iconshexiangtoujinyong', tip: t('teacher.turnoncamera') } as const
}
