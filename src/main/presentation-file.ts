import { coursewareKind } from '@/shared/courseware-file'
import { platformProfile } from '@/shared/platform'
import { shell } from '@/shell'
import { isAbsolute } from 'node:path'
import { lumo } from './lumo'
import { readRegistry } from './platform/registry'

const productKey = 'HKLM\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\lumora'

/** Opens a file with the system's program for it. A page may ask for presentations only, not for programs. */
export async function openPresentation(path: string): Promise<void> {
  if (!isAbsolute(path) || coursewareKind(path) !== 'presentation') {
    throw new Error('not a presentation file')
  }
  void warnOfOldAddin().catch(error => console.error('lumora version:', error))
  const problem = await shell.openPath(path)
  if (problem) throw new Error(problem)
}

/** Add-ins from before version 5 show no presentations for this client. */
async function warnOfOldAddin(): Promise<void> {
  if (platformProfile() !== 'win32') return
  const { DisplayVersion } = await readRegistry(productKey)
  if (!DisplayVersion) return
  console.log('lumora version:', DisplayVersion)
  const major = Number(String(DisplayVersion).split('.')[0])
  if (major >= 1 && major <= 4) lumo.main.send('addin-not-support')
}
