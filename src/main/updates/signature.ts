import { verify } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { downloadText } from '../download'
import { updateKeyFile } from './installed-client'

/** Throws unless the package is signed with this client's update key. The signature is beside it, as base64. */
export async function checkSignature(
  archive: Uint8Array,
  packageAddress: string,
  signal: AbortSignal,
): Promise<void> {
  const [signature, key] = await Promise.all([
    downloadText(signatureOf(packageAddress), signal),
    readFile(updateKeyFile(), 'utf8'),
  ])
  if (!verify(null, archive, key, Buffer.from(signature, 'base64'))) {
    throw new Error('the package’s signature does not verify')
  }
}

function signatureOf(packageAddress: string): string {
  const address = new URL(packageAddress)
  address.pathname += '.sig'
  return address.href
}
