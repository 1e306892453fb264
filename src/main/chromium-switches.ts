import { app } from '@/shell'

/** Each of them would open the next teacher's session to whoever has changed the shortcut of a shared computer. */
const openingSwitches = [
  ...['remote-debugging-port', 'remote-debugging-pipe', 'disable-web-security', 'load-extension'],
  ...['ignore-certificate-errors', 'ignore-certificate-errors-spki-list', 'allow-insecure-localhost'],
  ...[
    'proxy-server',
    'proxy-pac-url',
    'host-resolver-rules',
    'host-rules',
    'ssl-key-log-file',
    'log-net-log',
  ],
]

/** Call it before the app is ready. On Linux a packed client is only tried, and the journeys reach it by these. */
export function refuseOpeningSwitches(): void {
  if (!app.isPackaged || process.platform === 'linux') return
  for (const name of openingSwitches) app.commandLine.removeSwitch(name)
}
