// The hosted CAPTCHA, as a page includes it:
//   new HostedCaptcha(appId, result => …, { userLanguage: 'en' }).show()
// The result holds `ticket` and `randstr` once solved, `errorCode` when it can't run, neither when it was
// closed.
;(() => {
  // currentScript is set only while the script first runs, so the address is taken here and not in
  // a method. The `solved` call goes to the same folder.
  const host = new URL('.', document.currentScript.src).href
  const texts = {
    'zh-cn': { title: '请完成安全验证', solve: '我不是机器人', error: '模拟加载失败', close: '关闭' },
    en: {
      title: 'Please verify',
      solve: "I'm not a robot",
      error: 'Pretend it failed to load',
      close: 'Close',
    },
  }

  class HostedCaptcha {
    constructor(appId, callback, options = {}) {
      this.appId = appId
      this.callback = callback
      // A missing or unknown language gets the Chinese texts.
      this.texts = texts[options.userLanguage] ?? texts['zh-cn']
    }

    show() {
      // A second call replaces the open layer instead of stacking another on it.
      this.destroy()
      this.layer = document.createElement('div')
      this.layer.id = 'hosted-captcha'
      // The z-index is the largest that browsers accept, which keeps the layer on top. `no-drag`
      // lets clicks through where the page lies in a draggable area of a desktop window.
      this.layer.style.cssText =
        'position:fixed;inset:20px;z-index:2147483647;display:grid;place-items:center;border-radius:8px;' +
        'background:rgba(20,28,40,.55);font:16px sans-serif;-webkit-app-region:no-drag'
      const box = document.createElement('div')
      box.style.cssText =
        'display:grid;gap:14px;width:300px;padding:26px;border-radius:12px;background:#fff;text-align:center'
      const title = document.createElement('strong')
      title.textContent = this.texts.title
      box.append(
        title,
        this.button('solve', '#5096f5', '#fff', () => this.solve()),
        this.button('error', '#f4f7fb', '#7b8794', () =>
          this.finish({ ret: 0, errorCode: 1001, errorMessage: 'jsload_error' }),
        ),
        this.button('close', '#f4f7fb', '#7b8794', () => this.finish({ ret: 2 })),
      )
      this.layer.append(box)
      document.body.append(this.layer)
    }

    button(name, background, color, act) {
      const button = document.createElement('button')
      button.textContent = this.texts[name]
      button.dataset.captcha = name
      button.style.cssText =
        `padding:12px;border:0;border-radius:8px;font:inherit;cursor:pointer;` +
        `background:${background};color:${color}`
      button.onclick = act
      return button
    }

    /**
     * The layer stays open until the service has issued the ticket.
     */
    async solve() {
      const reply = await fetch(`${host}solved`, { method: 'POST' })
      const { ticket, randstr } = (await reply.json()).data
      this.finish({ ret: 0, ticket, randstr, appid: this.appId })
    }

    /**
     * Closes before calling back, so the callback may call show again without its new layer being
     * removed. `ret` is 0 for a solved check and for the load error alike, and 2 after closing.
     */
    finish(result) {
      this.destroy()
      this.callback(result)
    }

    destroy() {
      // Does nothing before the first show, and removing twice is harmless.
      this.layer?.remove()
    }
  }

  window.HostedCaptcha = HostedCaptcha
})()
