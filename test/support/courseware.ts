import type { ClientUnderTest } from './client'
import { clickToClose } from './waiting'

/** Types a path into the open file chooser; without one it cancels. */
export async function chooseFile(client: ClientUnderTest, path?: string): Promise<void> {
  const chooser = await client.window('dialog')
  if (path) await chooser.getByRole('textbox').pressSequentially(path)
  await clickToClose(chooser.getByRole('button', { name: path ? /^(选择|Choose)$/ : /^(取消|Cancel)$/ }))
}
