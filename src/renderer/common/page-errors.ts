import { deployment } from '@/shared/deployment'
import { createErrorReporter, errorContext } from '@/shared/error-reports'
import type { PageStore } from '@/store'
import type { App } from 'vue'

/** Sends the page's errors to the crash-report service. */
export function reportPageErrors(app: App, { state }: PageStore): void {
  const report = createErrorReporter(deployment.crashReports.dsn, errorContext('renderer', state))
  window.addEventListener('error', ({ error, message }) => void report(error ?? message))
  window.addEventListener('unhandledrejection', ({ reason }) => void report(reason))
  // Vue catches component errors, so they never reach `window`.
  app.config.errorHandler = error => {
    console.error(error)
    void report(error)
  }
}
