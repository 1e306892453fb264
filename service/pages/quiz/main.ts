import { createApp } from 'vue'
import '../phone/phone.css'
import QuizPage from './quiz-page.vue'

createApp(QuizPage).mount('#app')
