/*
 * Starts the quiz page with the phone's styles, after the language request has settled.
 */
import { createApp } from 'vue'
import '../phone/phone.css'
import { adoptUserLanguage } from '../user-language'
import QuizPage from './quiz-page.vue'

void adoptUserLanguage().then(() => createApp(QuizPage).mount('#app'))
