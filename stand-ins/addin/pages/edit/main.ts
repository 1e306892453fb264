import { createApp } from 'vue'
import View from './edit-view.vue'

createApp(View).mount('#app')
