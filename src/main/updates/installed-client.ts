import { app } from '@/shell'
import { dirname, join } from 'node:path'

/** Where the installed client keeps its program. A client that runs from its source has no such folder. */
export function resourcesFolder(): string {
  if (!app.isPackaged) throw new Error('only an installed client can be replaced')
  return dirname(app.getAppPath())
}

/** The public key that verifies update packages. It ships with the program. */
export const updateKeyFile = (): string => join(app.getAppPath(), 'out/update-key.pem')
