// Runs first on a fresh machine, so it is plain JavaScript and needs no package: it makes sure that
// everything is installed and then hands over to scripts/<command>.ts.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync, mkdirSync } from 'node:fs'
import { createHash } from 'node:crypto'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
process.chdir(root)

const [command, ...args] = process.argv.slice(2)

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Lumora needs Node 20.19 or later; this is ${process.versions.node}.`)
  process.exit(1)
}

const stampFile = 'node_modules/.installed-from'

function installPackages() {
  const lock = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex')
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === lock) return
  console.log('Installing packages …')
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'
  const done = spawnSync(npm, ['ci', '--no-fund', '--no-audit', '--loglevel=error'], {
    stdio: ['ignore', 'inherit', 'inherit'],
    shell: process.platform === 'win32',
  })
  if (done.status !== 0) process.exit(done.status ?? 1)
  mkdirSync(dirname(stampFile), { recursive: true })
  writeFileSync(stampFile, lock)
}

const onPath = name =>
  (process.env.PATH ?? '').split(':').some(folder => folder && existsSync(join(folder, name)))

/** Without ldconfig there is no telling, and the library counts as installed. */
const hasLibrary = name =>
  spawnSync('/sbin/ldconfig', ['-p'], { encoding: 'utf8' }).stdout?.includes(name) ?? true

const chromiumNames = ['chromium', 'google-chrome', 'chromium-browser']

/** What Linux needs beside the packages: the Debian package, and a test for whether it is installed. */
const systemNeeds = [
  { deb: 'chromium', there: () => chromiumNames.some(onPath) },
  { deb: 'chromium-headless-shell', there: () => onPath('chromium-headless-shell') || hasOtherChromium() },
  { deb: 'fontconfig', there: () => onPath('fc-list') },
  { deb: 'procps', there: () => onPath('pgrep') },
  { deb: 'fonts-noto-cjk', there: () => fontsForChinese() },
  { deb: 'xvfb', there: () => onPath('Xvfb') },
  { deb: 'openbox', there: () => onPath('openbox') },
  { deb: 'xcompmgr', there: () => onPath('xcompmgr') },
  { deb: 'ffmpeg', there: () => onPath('ffmpeg') },
  // The stand-in service speaks with it.
  { deb: 'espeak-ng', there: () => onPath('espeak-ng') },
  // For the input hook.
  { deb: 'libxt6', there: () => hasLibrary('libXt.so.6') },
  { deb: 'libxtst6', there: () => hasLibrary('libXtst.so.6') },
]

/** Only Debian packs the headless shell. Another Chromium does its work too, and takes longer to start. */
const hasOtherChromium = () => chromiumNames.some(onPath) && !existsSync('/usr/lib/chromium/chromium')

function fontsForChinese() {
  const listed = spawnSync('fc-list', [':lang=zh', 'family'], { encoding: 'utf8' })
  return listed.status === 0 && listed.stdout.trim() !== ''
}

function installSystemPackages() {
  if (process.platform !== 'linux') return
  const missing = systemNeeds.filter(need => !need.there()).map(need => need.deb)
  if (missing.length === 0) return
  const install = ['install', '-y', '--no-install-recommends', ...missing]
  if (process.getuid() !== 0 || !onPath('apt-get')) {
    console.error(`Please install first: ${missing.join(', ')}   (Debian: sudo apt-get ${install.join(' ')})`)
    process.exit(1)
  }
  console.log(`Installing ${missing.join(', ')} …`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  spawnSync('apt-get', ['update', '-qq'], { stdio: 'ignore', env })
  const done = spawnSync('apt-get', ['-qq', ...install], { stdio: ['ignore', 'ignore', 'inherit'], env })
  if (done.status !== 0) process.exit(done.status ?? 1)
}

installPackages()
installSystemPackages()

/** The process that started this command: npm, skipping the shell that it may have put in between. */
function launcher() {
  if (process.platform !== 'linux' || !process.env.npm_lifecycle_event) return process.ppid
  const [, name, parent] = /\((.*)\) \S+ (\d+)/s.exec(readFileSync(`/proc/${process.ppid}/stat`, 'utf8'))
  return name.endsWith('sh') ? Number(parent) : process.ppid
}

// npm or its shell may be killed without passing the signal on.
const atStart = launcher()
setInterval(() => launcher() === atStart || process.kill(process.pid, 'SIGTERM'), 500).unref()

process.argv = [process.execPath, join(root, 'scripts', `${command}.ts`), ...args]
await import('tsx')
await import(`./${command}.ts`)
