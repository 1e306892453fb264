import { isMac } from '@/shared/platform'
import { systemPreferences } from '@/shell'
import { answer } from './answer'

/** The system's permissions for screen capture, camera and microphone. */
export function answerPermissions(): void {
  answer('check-screen-permission', () => ({
    result: isMac() ? systemPreferences.getMediaAccessStatus('screen') : 'granted',
  }))
  answer(
    'check-media-access-permission',
    ({ type }) => systemPreferences.getMediaAccessStatus(type),
    'unknown',
  )
}
