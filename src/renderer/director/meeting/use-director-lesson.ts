import type { Id } from '@/shared/records/id'
import type { Ref } from 'vue'
import { directorCheckinMixin } from './director-checkin-mixin'
import { directorMeetingMixin, type DirectorPage } from './director-meeting-mixin'
import { directorSocketMixin } from './director-socket-mixin'

/** Check-in, socket and meeting of the station or the lesson window. Each of the two is a participant of its own. */
export function useDirectorLesson({ lessonId, page }: { lessonId: Readonly<Ref<Id>>; page: DirectorPage }) {
  const checkedIn = directorCheckinMixin(lessonId)
  return {
    ...checkedIn,
    ...directorSocketMixin({ lessonId, ...checkedIn }),
    ...directorMeetingMixin(lessonId, page, checkedIn.identityId),
  }
}
