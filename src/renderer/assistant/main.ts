/*
 * Starts the page with a bare router view, so the routes decide what it shows.
 */
import { startPage } from '@/renderer/ui/start-page'
import '@/renderer/ui/styles/ai.scss'
import { RouterView } from 'vue-router'
import { routes } from './routes'

await startPage(RouterView, routes)
