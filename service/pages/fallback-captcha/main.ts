/** The service's own CAPTCHA page: after a click it posts a token to the parent page. */
const english = new URLSearchParams(location.search).get('lang') === 'en'
document.querySelector('#title')!.textContent = english ? 'Security check' : '安全验证'
const button = document.querySelector<HTMLButtonElement>('#verify')!
button.textContent = english ? 'I am human' : '点击完成验证'
button.onclick = async () => {
  const reply = await fetch(`${location.pathname}/solved`, { method: 'POST' })
  const { data } = (await reply.json()) as { data: { token: string } }
  parent.postMessage(JSON.stringify({ from: 'hcaptcha', op: 'verify', data: data.token }), '*')
}
