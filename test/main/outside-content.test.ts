/*
 * Plants links and pages from outside in places where the client displays them, and checks that
 * they neither change who is signed in nor act with the user's session. Two tests use a student's
 * sign-on link as a picture, wait until the client's output reports a refusal, and then ask the
 * service from within the page whose session it holds. The third loads outside pages in frames and
 * reads in the service's log which person stands behind each request. All of them end with the
 * account's name, because a sign-on that went through would replace it.
 */
import { picture } from '../../service/areas/courseware-library/shapes'
import { useTile } from '../support/actions-bar'
import { slideNumbers } from '../support/addin'
import type { ClientUnderTest } from '../support/client'
import { openLibrary, showDeck } from '../support/decks'
import { expect, it } from '../support/fixtures'
import type { School } from '../support/school'

const service = 'https://www.lumora.example'

/** The service's link that signs in as a student. */
async function signOnLink(school: School): Promise<string> {
  // The token belongs to another account than the client's own, so following the link would show
  // up as a changed name.
  const student = await school.phoneOf('Priya Nair')
  const { data } = await student.get<{ token: string }>('/v/course_meta/get_sso_token')
  return `${service}/link/desktop_links?${new URLSearchParams({ crypt: data.token, next: '/' })}`
}

/**
 * Fetches inside the page rather than from the test's process, so that the request carries the
 * cookies the client really holds.
 */
const signedIn = ({ page }: ClientUnderTest) =>
  page.evaluate(async url => {
    const reply = await fetch(url, { credentials: 'include' })
    return ((await reply.json()) as { data: { name: string } }).data.name
  }, `${service}/api/v3/user/basic-info`)

/** How many pictures from a sign-on link this client has refused to load. */
const refusals = ({ output }: ClientUnderTest) =>
  output.filter(line => line.includes('Refused to sign in by a link in: image')).length

it('stays signed in when a post or an answer has a sign-on link as its picture', async ({
  inShow,
  school,
}) => {
  const { button, inviteCode, addin } = inShow
  const { phone } = await school.checkIn('Priya Nair', inviteCode)
  const problemId = await addin.goTo(slideNumbers.shortAnswer)
  const teacher = await school.checkIn('陈志远', inviteCode)
  await teacher.phone.post('/api/v3/lesson/problem/unlock', { problemId, limit: -1 })
  const thumb = await signOnLink(school)
  const result = { content: 'p = mv', pics: [{ pic: thumb, thumb }] }
  await phone.post('/api/v3/lesson/problem/answer', { problemId, result })
  await button('作答情况').click()
  // The refusal has to come first. It proves that the client tried to load the picture; without it
  // an unchanged name would prove nothing.
  await expect.poll(() => refusals(inShow)).toBeGreaterThan(0)
  expect(await signedIn(inShow)).toBe('陈志远')
  await inShow.page.keyboard.press('Escape')

  // The output keeps the refusals from the answer, so the post needs a count above this one.
  // Waiting for more than 0 would pass at once.
  const before = refusals(inShow)
  const post = await signOnLink(school)
  await phone.post('/api/v3/lesson/tougao/add', { content: 'p = mv', picture: post })
  await useTile(inShow, '课堂互动', '投稿')
  await expect.poll(() => refusals(inShow)).toBeGreaterThan(before)
  expect(await signedIn(inShow)).toBe('陈志远')
})

it('stays signed in when a shared deck has a sign-on link as its picture', async ({ inLesson, school }) => {
  // Hides the global URL class within this test, so that the shorthand below can name the shape's
  // property. It stands after the spread and so wins over a URL from there.
  const URL = await signOnLink(school)
  await school.control('deck', {
    title: 'Shared',
    slides: [{ Shapes: [{ ...picture([0, 0, 99, 99], ''), URL }] }],
  })
  await openLibrary(inLesson)
  await showDeck(inLesson, 'Shared')
  await expect.poll(() => refusals(inLesson)).toBeGreaterThan(0)
  expect(await signedIn(inLesson)).toBe('陈志远')
})

it('embeds no outside page as an invitation, and lets none act as the user', async ({ rig, school }) => {
  const client = await rig.asStudent({ as: '赵敏' })
  const { page, lessonId } = client
  const start = (url: string) =>
    school.push(lessonId, { op: 'starttencentinteractive', url, event: { type: 'event', dt: Date.now() } })
  // The outside address is pushed first. When the button for the second one shows, the first has
  // been sent already, and a count of 1 means that it got no button.
  await start('https://outside.example/')
  await start(`${service}/authorize/invitation?id=${lessonId}`)
  await client.button('前往腾讯会议').waitFor()
  expect(await client.button('前往腾讯会议').count()).toBe(1)

  const token = `${service}/v/course_meta/get_sso_token`
  // Each attempt carries its own `by` value, which tells the call, the frame and the form apart in
  // the log. The page's last step is to navigate itself to the link after 1000 ms, hence the wait
  // of 1500 ms further down.
  const body = `<script>fetch('${token}?by=call', { mode: 'no-cors', credentials: 'include' })</script>
    <iframe src="${token}?by=frame"></iframe><iframe name="form"></iframe>
    <form method="post" action="${service}/authorize/meeting/bind?by=form" target="form"></form>
    <iframe src="${await signOnLink(school)}"></iframe>
    <script>document.forms[0].submit()
      setTimeout(() => (location = '${await signOnLink(school)}'), 1000)</script>`
  // Both routes must stand before the frames are added, or their requests would go out to the
  // network.
  await page.route('https://outside.example/', route => route.fulfill({ contentType: 'text/html', body }))
  const headers = { location: await signOnLink(school) }
  await page.route('https://redirect.example/', route => route.fulfill({ status: 302, headers }))
  await page.evaluate(() => {
    for (const src of ['https://outside.example/', 'https://redirect.example/'])
      document.body.append(Object.assign(document.createElement('iframe'), { src }))
  })
  // The pair is wrapped in a second array because flatMap removes one level: [['call', undefined]]
  // adds one pair, and [] adds nothing.
  const seen = async () =>
    (await school.log()).flatMap(entry =>
      entry.kind === 'request' && entry.query['by'] ? [[entry.query['by'], entry.person]] : [],
    )
  // The requests are expected to arrive, but with no person attached. They are sorted because they
  // can come in any order.
  await expect
    .poll(async () => (await seen()).sort())
    .toEqual([
      ['call', undefined],
      ['form', undefined],
      ['frame', undefined],
    ])
  await page.waitForTimeout(1500) // until the frame has tried to leave by the link
  expect(await signedIn(client)).toBe('赵敏')
})
