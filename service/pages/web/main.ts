/** A placeholder for the web site: shows who is signed in and which page the client opened. */
const page = new URLSearchParams(location.search).get('page') ?? '/'
for (const place of document.querySelectorAll('code')) place.textContent = page
const reply = await fetch('../api/v3/user/basic-info')
const { data } = (await reply.json()) as { data: { name: string } | null }
document.querySelector('#who')!.textContent = data ? `${data.name} ✓` : ''

export {}
