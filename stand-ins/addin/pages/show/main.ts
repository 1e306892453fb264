import { createApp } from 'vue'
import View from './show-view.vue'

createApp(View).mount('#app')
