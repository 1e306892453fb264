import { createApp } from 'vue'
import { router } from './routes'
import Teacher from './teacher.vue'

createApp(Teacher).use(router).mount('#app')
