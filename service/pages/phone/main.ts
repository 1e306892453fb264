/*
 * Mounts the phone's root component, without waiting for any request.
 */
import { createApp } from 'vue'
import Phone from './phone.vue'
import './phone.css'

createApp(Phone).mount('#app')
