import { safeStorage } from '@/shell'
import type { Keyring } from '@/store/master'

/** Encrypts for the signed-in system user. Usable once the application is ready. */
export const systemKeyring = (): Keyring => ({
  protect: text => safeStorage.encryptString(text).toString('base64'),
  unprotect: text => safeStorage.decryptString(Buffer.from(text, 'base64')),
})
