import { shell } from '@/shell'
import { choosePath } from '../choose-path'
import { exportLogs } from '../logs/export-logs'
import { writePageLine } from '../logs/log-files'
import { lumo } from '../lumo'
import { settingsWindow } from '../windows/settings-window'
import { answer, listen } from './answer'

/** Channels for the pages' log lines and for the help page's log actions. */
export function answerLogFiles(): void {
  listen('renderer-log', writePageLine)
  answer('get-log-path', () => lumo.logFilePath, null)
  answer('open-logs', openLogFolder, null)
  answer('export-logs', chooseAndExport, '')
}

/** Without a trailing separator. */
function logFolder(): string {
  if (!lumo.logFilePath) throw new Error('there is no log folder')
  return lumo.logFilePath.slice(0, -1)
}

async function openLogFolder(): Promise<string> {
  await shell.openPath(logFolder())
  return logFolder()
}

async function chooseAndExport(): Promise<string | null> {
  const options = { title: '选择日志保存位置', properties: ['openDirectory' as const] }
  const target = await choosePath(settingsWindow.win, options)
  if (!target) return null
  await exportLogs(logFolder(), target)
  await shell.openPath(target)
  return target
}
