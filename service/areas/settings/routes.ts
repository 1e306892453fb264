/*
 * Lets a signed-in person read and change their settings and language. Both live on the person
 * object and are changed in place, so the next read sees them.
 */
import type { Router } from '../../core/router'
import { updateSettings } from './settings'

export function settingsRoutes(routes: Router): void {
  routes.signedIn('GET', '/api/v3/user/config', ({ person }) => person.settings)

  routes.signedIn('POST', '/api/v3/user/update-config', ({ person, request }) => {
    updateSettings(person, (request.body ?? {}) as Record<string, unknown>)
  })

  routes.signedIn('GET', '/api/v3/user/language-config', ({ person }) => ({ language: person.language }))

  routes.signedIn('POST', '/api/v3/user/update-language', ({ person, text }) => {
    // Anything but exactly `en` becomes `zh-cn`, a missing language too.
    person.language = text('language') === 'en' ? 'en' : 'zh-cn'
  })
}
