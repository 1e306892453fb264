import { LibsUploadStatus } from '@/shared/constants'
import { lumo } from '../lumo'
import { runMacro } from './power-point-script'

/** PowerPoint can't go on with an upload to the libraries, which would otherwise wait for it for ever. */
export function failUpload(): void {
  const { libs } = lumo.store.state.addin
  const { status = LibsUploadStatus.UNKNOWN } = libs ?? {}
  if (status < LibsUploadStatus.INIT || status >= LibsUploadStatus.UPLOADEDSUCCESS) return
  lumo.store.dispatch('setAddin', { libs: { ...libs, status: LibsUploadStatus.ERROR } })
}

/** Asks for a part of the presentation. After a timeout (-1712) PowerPoint is still at work on it. */
export async function askForUpload(...call: Parameters<typeof runMacro>): Promise<void> {
  const failure = await runMacro(...call)
  if (failure !== undefined && !failure.includes('(-1712)')) failUpload()
}
