/** Plays the cloud document service for the client: sign-in, file picker, editor and slide show. */
import { createApp } from 'vue'
import '../embedded.css'
import DocumentPage from './document-page.vue'

createApp(DocumentPage).mount('#app')
