/**
 * The hosted CAPTCHA as a page to embed, for clients that run no outside script: `?aid=…&lang=en`. It posts
 * {from: "captcha", op: "result", data} to the page around it.
 */
interface Result {
  ret: number
  ticket?: string
  randstr?: string
  errorCode?: number
}
declare const HostedCaptcha: new (
  appId: string,
  callback: (result: Result) => void,
  options: { userLanguage: string },
) => { show(): void }

const query = new URLSearchParams(location.search)
const script = document.createElement('script')
script.src = new URL('../captcha.js', location.href).href
script.onload = () =>
  new HostedCaptcha(
    query.get('aid') ?? '',
    data => parent.postMessage({ from: 'captcha', op: 'result', data }, '*'),
    { userLanguage: query.get('lang') === 'en' ? 'en' : 'zh-cn' },
  ).show()
document.head.append(script)
