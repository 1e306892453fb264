/** The add-in's usage reports, which the client sends on its behalf. */
import { trackReporter } from '@/renderer/common/track-reporter'
import type { FromAddin } from '@/shared/addin-messages'
import type { Id } from '@/shared/records/id'

type AddinAction = Pick<FromAddin<'addinreport'>, 'name' | 'client' | 'clientVersion' | 'presentationId'>

export function reportAddinOPEvent(
  { name, client, clientVersion, presentationId }: AddinAction,
  lessonId?: Id,
) {
  trackReporter.reportClickLog({
    properties: {
      button_name: name,
      office: client === 'wps' ? 'wps_office' : 'ms_office',
      office_version: clientVersion,
      ...(presentationId && { presentation_id: presentationId }),
      ...(lessonId && { lesson_id: lessonId }),
    },
  })
}

let hasReportStartupTime = false

/** Only once, because a message that comes during the start may be delivered twice. */
export function reportStartupTimeFromAddin({ startat, readyat }: FromAddin<'lumostarttime'>): void {
  if (hasReportStartupTime || !startat || !readyat) return
  hasReportStartupTime = true
  const properties = { from: 'addin', readyat, startat, duration: readyat - startat }
  trackReporter.reportStartupTimeLog({ properties })
}
