/*
 * Mounts the screenshot tool as the page of its own window. Logging comes first; the awaited store
 * and translations come before the mount, so the component finds both ready when it first renders.
 */
import { bridge } from '@/renderer/common/bridge'
import { setupRendererLog } from '@/renderer/common/renderer-log'
import { startServiceClient } from '@/renderer/common/start-service-client'
import ScreenshotTool from '@/renderer/features/screenshot/screenshot-tool.vue'
import { inOwnWindow } from '@/renderer/features/screenshot/variants'
import { ui } from '@/renderer/ui'
import { installI18n } from '@/renderer/ui/i18n'
import '@/renderer/ui/styles/lesson.scss'
import '@/renderer/ui/styles/no-selection.css'
import { connectStore } from '@/store'
import { createApp } from 'vue'

setupRendererLog()

/**
 * Without the parameter the tool receives an empty string, never null.
 */
const displayId = new URLSearchParams(location.search).get('displayId') ?? ''
const app = createApp(ScreenshotTool, { displayId, variant: inOwnWindow })
startServiceClient(await connectStore(bridge))
await installI18n(app)
app.use(ui).mount('#app')
