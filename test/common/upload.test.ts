/*
 * Uploads a large generated photograph through the gallery's file field and follows it until the
 * stored picture or an error appears. `choosePhoto` runs in the page, fills the field without a
 * file dialog and leaves the progress values in `window.shares` for the test to read later. The
 * storage's failures are set at the service before the upload starts.
 */
import { expect, it } from '../support/fixtures'

/** Puts a photograph of several megabytes into the gallery's upload field and records the progress shown. */
const choosePhoto = `(async () => {
  const canvas = new OffscreenCanvas(2000, 1400)
  const pixels = new ImageData(2000, 1400)
  crypto.getRandomValues(new Uint8Array(pixels.data.buffer, 0, 65536))
  for (let n = 65536; n < pixels.data.length; n++) pixels.data[n] = pixels.data[n - 65521] ^ (n >> 16)
  for (let n = 3; n < pixels.data.length; n += 4) pixels.data[n] = 255
  canvas.getContext('2d').putImageData(pixels, 0, 0)
  const photo = await canvas.convertToBlob({ type: 'image/jpeg', quality: 1 })

  const field = document.querySelector('input[type=file]')
  const chosen = new DataTransfer()
  chosen.items.add(new File([photo], '板书 #1.jpg', { type: photo.type }))
  field.files = chosen.files
  window.shares = []
  new MutationObserver(() => shares.push(field.nextElementSibling.value)).observe(
    field.nextElementSibling, { attributes: true })
  field.dispatchEvent(new Event('change'))
  return photo.size
})()`

it('a picture of several megabytes is made smaller, shows its progress and can be seen by others', async ({
  signedIn: client,
}) => {
  await client.open('/gallery')
  await client.page.locator('input[type=file]').waitFor()
  // The photograph is noise, which JPEG can hardly compress, and that makes it this large.
  // `crypto.getRandomValues` fills at most 65,536 bytes at a time, so the remaining bytes are
  // computed from the first ones.
  const size = (await client.page.evaluate(choosePhoto)) as number
  expect(size).toBeGreaterThan(5_000_000)
  const stored = client.page.locator('img.stored')
  await stored.waitFor()
  // The values are read once the stored picture is there, so the record is complete and must end
  // at 100.
  const shares = (await client.page.evaluate('shares')) as number[]
  expect(shares.at(-1)).toBe(100)

  const address = (await stored.getAttribute('src'))!
  const other = await client.page.context().newPage()
  const reply = await other.goto(address)
  expect(reply?.headers()['content-type']).toBe('image/jpeg')
  // The stored file has less than half the bytes, yet the next check finds the full width of 2000
  // px: the size is saved by compression, not by shrinking the picture.
  expect((await reply!.body()).length).toBeLessThan(size / 2)
  expect(await other.evaluate('document.images[0].naturalWidth')).toBe(2000)
  await other.close()
})

it('survives a storage that fails twice, and says so when it fails for good', async ({
  signedIn: client,
  school,
}) => {
  await client.open('/gallery')
  await client.page.locator('input[type=file]').waitFor()
  await school.fail('/', { times: 2, status: 503 })
  await client.page.evaluate(choosePhoto)
  await client.page.locator('img.stored').waitFor()
  // An empty list means that both failures were used up. Without this, an upload that never met
  // them would pass too.
  expect((await school.console.get('/_control/state'))['faults']).toEqual([])

  // A thousand failures are meant to outlast the client's retries, so that it has to give up and
  // say so.
  await school.fail('/*', { times: 1000, status: 500 })
  await client.page.evaluate(choosePhoto)
  await client.page.locator('.problem').waitFor()
})
