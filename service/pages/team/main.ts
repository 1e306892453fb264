import { createApp } from 'vue'
import '../embedded.css'
import TeamPage from './team-page.vue'

createApp(TeamPage).mount('#app')
