import { deployment } from '@/shared/deployment'
import { createErrorReporter, errorContext, type ErrorReporter } from '@/shared/error-reports'
import { packageManifest } from '@/shared/manifest'
import { app, crashReporter, net } from '@/shell'
import { mkdirSync } from 'node:fs'
import { join, sep } from 'node:path'
import { startLogs } from './logs/log-files'
import { lumo } from './lumo'

const { dsn, minidumps } = deployment.crashReports

/** Reports an error of the main process, once the reports have started. */
export let reportError: ErrorReporter = async () => {}

/** The folder for logs and crash dumps. */
function makeLogFolder(): string {
  const makeIn = (documents: string) => {
    const folder = join(documents, packageManifest.name)
    mkdirSync(folder, { recursive: true })
    return folder
  }
  try {
    return makeIn(app.getPath('documents'))
  } catch {
    // It was moved to a drive that is gone, for example.
    return makeIn(join(app.getPath('home'), 'Documents'))
  }
}

/** Sets the folder of logs and crash dumps and starts crash reporting, if the deployment configures it. */
export function startCrashReports(): void {
  try {
    const folder = makeLogFolder()
    lumo.logFilePath = folder + sep
    startLogs(folder)
    app.setPath('crashDumps', folder)
  } catch (error) {
    console.error('No log folder:', error)
  }
  try {
    const context = errorContext('main', lumo.store.state)
    reportError = createErrorReporter(dsn, context, (address, request) => net.fetch(address, request))
    crashReporter.start({
      productName: packageManifest.name,
      ignoreSystemCrashHandler: true,
      submitURL: minidumps,
      uploadToServer: minidumps !== '',
    })
  } catch (error) {
    console.error('Crash reports are not started:', error)
  }
}
