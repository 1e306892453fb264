/** The baseline for start-up time: one window with an empty page. */
import { app, BrowserWindow } from '@/shell'

void app.whenReady().then(async () => {
  const window = new BrowserWindow({ width: 1040, height: 640 })
  await window.loadFile('scripts/bench/empty.html')
  if (process.argv.includes('--fill-screen')) window.setFullScreen(true)
})
