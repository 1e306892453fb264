// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { CallFailure } from './call-service'
import { useRefusal } from './refusal'
import { useLoad } from './use-load'

it('hands a refusal to the parts of its component only while it has nothing else to show', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const refused = new CallFailure('refused', { msg: 'No such lesson' })
  const read = vi.fn<() => Promise<string>>().mockRejectedValueOnce(refused)
  let loading!: ReturnType<typeof useLoad<string>>
  const part = { setup: () => ({ refusal: useRefusal() }), template: '<p>{{ refusal }}</p>' }
  const page = mount({
    components: { part },
    setup: () => void (loading = useLoad(read)),
    template: '<part />',
  })
  await loading.load()
  expect(page.text()).toBe('No such lesson')
  read.mockResolvedValueOnce('data').mockRejectedValueOnce(refused)
  await loading.load()
  expect(page.text()).toBe('')
  // A refresh that fails leaves the data, beside which another part may have failed.
  await loading.load()
  expect(page.text()).toBe('')
})
