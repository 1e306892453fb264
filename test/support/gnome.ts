import { spawnSync } from 'node:child_process'
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { sessionBus } from 'dbus-native'
import { ProgramGroup } from './display'
import { personAt } from './person'
import { readScreenshot, type Screen } from './screen'
import { timeout, waitFor } from './waiting'

/** The last two carry the captured screen. */
const programs = ['gnome-shell', 'Xwayland', 'dbus-daemon', 'pipewire', 'wireplumber']
export const missingForGnome = (): string[] =>
  programs.filter(program => spawnSync(program, ['--version']).error)

/**
 * GNOME on Wayland without a monitor, the desktop of a fresh Debian, Ubuntu or Fedora. Its scripting interface is the
 * mouse and the keyboard.
 */
export async function startGnome(onStop: (cleanup: () => unknown) => void): Promise<Screen> {
  const folder = await mkdtemp(join(tmpdir(), 'lumora-gnome-'))
  onStop(() => rm(folder, { recursive: true, force: true, maxRetries: 10 }))
  const group = new ProgramGroup()
  onStop(() => group.stop())
  const desktop = {
    XDG_RUNTIME_DIR: folder,
    XDG_SESSION_TYPE: 'wayland',
    XDG_CURRENT_DESKTOP: 'GNOME',
    WAYLAND_DISPLAY: 'wayland-lumora',
  }
  // The bus starts the programs that ask for the screen, and that keep the answers.
  const busEnv = { ...desktop, XDG_DATA_HOME: folder }
  const startBus = () => group.start(busEnv, 'dbus-daemon', '--session', '--nofork', '--print-address')
  const [busAddress, systemBus] = await Promise.all([startBus(), startBus()])
  const session = { ...desktop, DBUS_SESSION_BUS_ADDRESS: busAddress, DBUS_SYSTEM_BUS_ADDRESS: systemBus }
  for (const program of ['pipewire', 'wireplumber']) void group.start(session, program)
  void group.start(
    {
      ...session,
      WAYLAND_DISPLAY: undefined,
      DISPLAY: undefined,
      LIBGL_ALWAYS_SOFTWARE: '1',
      GSETTINGS_BACKEND: 'memory', // leaves the user's own settings alone
    },
    ...['gnome-shell', '--wayland', '--headless', '--unsafe-mode'],
    ...['--virtual-monitor', '1920x1080', '--wayland-display', session.WAYLAND_DISPLAY],
  )

  const bus = sessionBus({ busAddress, timeout })
  bus.connection.on('error', () => {})
  async function call(path: string, member: string, signature: string, ...body: unknown[]): Promise<unknown> {
    const name = path.slice(1).replaceAll('/', '.')
    return await bus.invoke({ destination: name, path, interface: name, member, signature, body })
  }
  /** Runs in the desktop's own process. */
  async function evaluate(code: string): Promise<string> {
    const [isDone, result] = (await call('/org/gnome/Shell', 'Eval', 's', code)) as [boolean, string]
    if (!isDone) throw new Error(`GNOME refused "${code}": ${result}`)
    return result
  }
  const display = await waitFor(async () => {
    const name = await evaluate(`imports.gi.GLib.getenv('DISPLAY')`)
    return /:\d+/.exec(name)?.[0]
  }, 'GNOME')
  // On a busy machine a key is held for so long that it would repeat, and Alt+Tab go on to the next program.
  await evaluate(`
    const { Clutter, Gio } = imports.gi
    new Gio.Settings({ schema_id: 'org.gnome.desktop.peripherals.keyboard' }).set_boolean('repeat', false)
    const seat = Clutter.get_default_backend().get_default_seat()
    global.mouse = seat.create_virtual_device(Clutter.InputDeviceType.POINTER_DEVICE)
    global.keyboard = seat.create_virtual_device(Clutter.InputDeviceType.KEYBOARD_DEVICE)`)
  // It opens with an overview of all windows, once it has started.
  const hidesWindows = 'Main.layoutManager._startingUp || (Main.overview.hide(), Main.overview.visible)'
  await waitFor(async () => (await evaluate(hidesWindows)) === 'false', 'the desktop')
  const authority = (await readdir(folder)).find(name => name.startsWith('.mutter-Xwaylandauth'))

  return {
    ...personAt({
      move: (x, y) => evaluate(`global.mouse.notify_absolute_motion(0, ${x}, ${y})`),
      button: (button, isDown) => evaluate(`global.mouse.notify_button(0, ${button}, ${Number(isDown)})`),
      key: (symbol, isDown) => evaluate(`global.keyboard.notify_keyval(0, ${symbol}, ${Number(isDown)})`),
      leave: () => bus.connection.end(),
    }),
    env: { ...session, DISPLAY: display, XAUTHORITY: authority && join(folder, authority) },
    async screenshot(file = join(folder, 'screen.png')) {
      await call('/org/gnome/Shell/Screenshot', 'Screenshot', 'bbs', false, false, resolve(file))
      return readScreenshot(await readFile(file))
    },
  }
}
