import { Raw, type Router } from '../../core/router'
import { findPageFile } from '../../page-files'

/** The hosted CAPTCHA's script and page are static files. They call this path once it is solved. */
export function captchaRoutes(routes: Router): void {
  routes.open('POST', '/solved', ({ service }) => service.captcha.issue())
}

/** The page that the service itself offers where the hosted CAPTCHA can't run. */
export function fallbackCaptchaRoutes(routes: Router): void {
  routes.open('GET', '/authorize/hcaptcha', () => {
    const page = findPageFile('/fallback-captcha/')
    return page ? new Raw(page.body, page.type) : new Raw('The pages are not built.', 'text/plain', 404)
  })
  routes.open('POST', '/authorize/hcaptcha/solved', ({ service }) => ({
    token: service.captcha.issueToken(),
  }))
}
