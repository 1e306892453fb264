/**
 * The hosted CAPTCHA as a page to embed, for clients that run no outside script: `?aid=…&lang=en`. It posts
 * {from: "captcha", op: "ready"} and then {from: "captcha", op: "result", data} to the page around it.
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

const tell = (op: string, data?: Result) => parent.postMessage({ from: 'captcha', op, data }, '*')

const query = new URLSearchParams(location.search)
const script = document.createElement('script')
script.src = new URL('../captcha.js', location.href).href
script.onload = () => {
  tell('ready')
  new HostedCaptcha(query.get('aid') ?? '', data => tell('result', data), {
    userLanguage: query.get('lang') === 'en' ? 'en' : 'zh-cn',
  }).show()
}
script.onerror = () => tell('result', { ret: 0, errorCode: 1001 })
document.head.append(script)
