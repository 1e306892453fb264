/*
 * Starts the course list once the user's language request has settled.
 */
import { createApp } from 'vue'
import '../embedded.css'
import { adoptUserLanguage } from '../user-language'
import CourseList from './course-list.vue'

void adoptUserLanguage().then(() => createApp(CourseList).mount('#app'))
