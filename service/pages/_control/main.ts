/*
 * Mounts the console's root component on the element `#app`.
 */
import { createApp } from 'vue'
import Console from './console.vue'
import './console.css'

createApp(Console).mount('#app')
