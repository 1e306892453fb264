import type { Router } from './router'

/** Never runs: the type check fails if one of these mistakes compiles. */
export function mistakes(routes: Router): void {
  // @ts-expect-error a misspelt optional reply field
  routes.signedIn('GET', '/api/v3/user/basic-info', ({ person }) => ({
    id: person.id,
    name: '',
    nickName: '',
  }))
  // @ts-expect-error the same, nested and in an async handler
  routes.signedIn('GET', '/api/v3/classroom/lesson-config', async () => ({
    qrCodeConfig: { permission: 1, userstate: 1 },
  }))
  // @ts-expect-error a missing reply field
  routes.open('GET', '/api/v3/user/login/pre-info', () => ({ token: '' }))
  // @ts-expect-error a misspelt request field
  routes.signedIn('POST', '/api/v3/user/update-language', ({ text }) => void text('lang'))
  // @ts-expect-error an endpoint that is not declared
  routes.signedIn('GET', '/api/v3/user/basic-infos', () => ({}))
}
