/** The meeting page of a teacher, the binding page of a student, and the invitation, by the query's `view`. */
import { createApp } from 'vue'
import '../embedded.css'
import BindPage from './bind-page.vue'
import MeetingInvitation from './meeting-invitation.vue'
import MeetingPage from './meeting-page.vue'

const query = new URLSearchParams(location.search)
const lessonId = query.get('id') ?? ''
const view = query.get('view')
const app =
  view === 'meeting'
    ? createApp(MeetingPage)
    : createApp(view === 'bind' ? BindPage : MeetingInvitation, { lessonId })
app.mount('#app')
