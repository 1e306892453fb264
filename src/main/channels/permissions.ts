import { platformProfile } from '@/shared/platform'
import { systemPreferences } from '@/shell'
import { answer } from './answer'

/** What the system lets the client see and hear. */
export function answerPermissions(): void {
  answer('check-screen-permission', () => ({
    result: platformProfile() === 'darwin' ? systemPreferences.getMediaAccessStatus('screen') : 'granted',
  }))
  answer(
    'check-media-access-permission',
    ({ type }) => systemPreferences.getMediaAccessStatus(type),
    'unknown',
  )
}
