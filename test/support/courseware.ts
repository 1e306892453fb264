import type { ClientUnderTest } from './client'

/** Types a path into the open file chooser; without one it cancels. */
export async function chooseFile(client: ClientUnderTest, path?: string): Promise<void> {
  const chooser = await client.window('dialog')
  const closed = chooser.waitForEvent('close')
  if (path) await chooser.getByRole('textbox').pressSequentially(path)
  await chooser
    .getByRole('button', { name: path ? /^(选择|Choose)$/ : /^(取消|Cancel)$/ })
    .dispatchEvent('click')
    .catch(() => {})
  await closed
}
