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

const isWindows = process.platform === 'win32'
/** As in src/shell: Linux has a shell of our own. */
const usesElectron = process.env.LUMORA_SHELL === 'electron' || process.platform !== 'linux'

/**
 * The first usable release of each major version. Electron's package needs 22, and on Windows Node 24.12 and 24.13
 * remove no folder whose path has a Chinese character.
 */
const firstMinors = {
  20: process.platform === 'linux' ? 19 : Infinity,
  21: Infinity,
  22: 13,
  23: Infinity,
  24: isWindows ? 14 : 0,
}
const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || minor < firstMinors[major]) {
  console.error(`Lumora can't run on Node ${process.versions.node}. Please install Node 24.15 or later.`)
  process.exit(1)
}

const stampFile = 'node_modules/.installed-from'

function installPackages() {
  const lock = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex')
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === lock) return
  console.log('Installing packages …')
  const done = spawnSync('npm ci --no-fund --no-audit --loglevel=error', {
    stdio: ['ignore', 'inherit', 'inherit'],
    shell: true,
  })
  if (done.status !== 0) {
    if (isWindows) console.error('If a client of this folder is running, close it and try again.')
    process.exit(done.status ?? 1)
  }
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
  { deb: 'fonts-noto-cjk', there: () => hasFontFor('zh') },
  // This is how fontconfig names the emoji.
  { deb: 'fonts-noto-color-emoji', there: () => hasFontFor('und-zsye') },
  { deb: 'xvfb', there: () => onPath('Xvfb') },
  { deb: 'openbox', there: () => onPath('openbox') },
  { deb: 'xcompmgr', there: () => onPath('xcompmgr') },
  { deb: 'ffmpeg', there: () => onPath('ffmpeg') },
  // The stand-in service speaks with it.
  { deb: 'espeak-ng', there: () => onPath('espeak-ng') },
  // Captures of the screen end by its tools.
  { deb: 'pipewire-bin', there: () => process.env.XDG_SESSION_TYPE !== 'wayland' || onPath('pw-dump') },
  // For the input hook.
  { deb: 'libxt6', there: () => hasLibrary('libXt.so.6') },
  { deb: 'libxtst6', there: () => hasLibrary('libXtst.so.6') },
]

/** Only Debian packs the headless shell. Another Chromium does its work too, and takes longer to start. */
const hasOtherChromium = () => chromiumNames.some(onPath) && !existsSync('/usr/lib/chromium/chromium')

function hasFontFor(language) {
  const listed = spawnSync('fc-list', [`:lang=${language}`, 'family'], { encoding: 'utf8' })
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

/** Its package downloads the program when it is first loaded, which all test workers would do at once. */
async function installElectron() {
  try {
    await import('electron')
  } catch {
    console.error(
      'Electron could not be downloaded from GitHub. Please try again, or set ELECTRON_MIRROR to the address of a mirror.',
    )
    process.exit(1)
  }
}

installPackages()
installSystemPackages()
if (usesElectron) await installElectron()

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
