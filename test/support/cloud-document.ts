import type { FrameLocator } from 'playwright-core'
import { useTile } from './actions-bar'
import type { ClientUnderTest } from './client'

/** Opens the cloud view from the actions bar and signs in for the first time. Returns the embedded page. */
export async function openCloudPicker(client: ClientUnderTest): Promise<FrameLocator> {
  await useTile(client, '课件', '金山文档')
  const cloud = client.page.frameLocator('#wpscontroller')
  await client.page.locator('.lesson-wps.wps-welcome').waitFor()
  await client.page.locator('.lesson-wps .loading').waitFor({ state: 'detached' })
  await cloud.getByRole('button', { name: '开始使用' }).click()
  await cloud.getByRole('button', { name: '授权并登录' }).click()
  return cloud
}
