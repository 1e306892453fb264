/*
 * Sends click events to the tracker, with the teacher and university read from the store at the
 * time of the call. The caller's fields are spread last, so one with the same key replaces the
 * standard value.
 */
import { trackReporter } from '@/renderer/common/track-reporter'
import { useStore } from '@/store'

/** Reports a pressed button with the teacher and the university. */
export function reportTeacherClick(buttonName: string, fields: Record<string, unknown> = {}): void {
  const { university, user } = useStore().state
  trackReporter.reportClickLog({
    university_id: university.universityId,
    university_name: university.universityName || user?.school,
    teacher_id: user?.id,
    teacher_name: user?.name,
    button_name: buttonName,
    ...fields,
  })
}

/** The same, with the kind of courseware that is being shown. */
export function reportClickLog(buttonName: string, properties?: Record<string, unknown>): void {
  reportTeacherClick(buttonName, { courseware_type: coursewareType(), properties })
}

const CoursewareType = { ADDIN: '1', PDF: '2', COLLECTION: '3', WPS: '4' } as const

function coursewareType(): string {
  const { visibleLesson, pdfURL, visibleWPS, visibleCollection } = useStore().state
  if (!visibleLesson) return CoursewareType.ADDIN
  // The order decides when several are set: with both pdfURL and visibleWPS the result is '2', and
  // without visibleLesson it is '1' whatever else is set.
  if (pdfURL) return CoursewareType.PDF
  if (visibleWPS) return CoursewareType.WPS
  return visibleCollection ? CoursewareType.COLLECTION : CoursewareType.ADDIN
}
