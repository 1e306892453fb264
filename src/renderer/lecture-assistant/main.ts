/*
 * Starts the page with a bare `RouterView`, so the routes decide its content.
 */
import { startPage } from '@/renderer/ui/start-page'
import '@/renderer/ui/styles/ai.scss'
import { RouterView } from 'vue-router'
import { companionRouteTable } from './routes'

await startPage(RouterView, companionRouteTable)
