/*
 * Starts the team page after the language request has settled, even if it failed.
 */
import { createApp } from 'vue'
import '../embedded.css'
import { adoptUserLanguage } from '../user-language'
import TeamPage from './team-page.vue'

void adoptUserLanguage().then(() => createApp(TeamPage).mount('#app'))
