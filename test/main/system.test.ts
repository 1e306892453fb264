import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startClient, type ClientUnderTest } from '../support/client'

let profile: string
let client: ClientUnderTest

beforeAll(async () => {
  profile = await mkdtemp(join(tmpdir(), 'system-'))
  await mkdir(join(profile, 'client'))
  const registry = {
    'HKLM\\SOFTWARE\\Lumora': { ConfigIndex: 5, ConfigIndexDateTime: '2024-01-01T08:00:00.000Z' },
    'HKLM\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\lumora': { DisplayVersion: '4.9.1' },
  }
  await writeFile(join(profile, 'client/registry.json'), JSON.stringify(registry))
  // What the client starts writes down its arguments, one a line.
  for (const name of ['xdg-open', 'pkexec']) {
    const script = `#!/bin/sh\nfor item; do echo "$item"; done >> "${join(profile, name)}.txt"\n`
    await writeFile(join(profile, name), script, { mode: 0o755 })
  }
  client = await startClient({ profile, env: { PATH: `${profile}:${process.env['PATH']}` } })
})
afterAll(async () => {
  await client.stop()
  await client.service.stop()
  await rm(profile, { recursive: true, force: true, maxRetries: 5 })
})

const ask = (call: string) => client.page.evaluate(`bridge.invoke(${call}).catch(() => 'refused')`)
const tell = (message: string) => client.page.evaluate(`bridge.send(${message})`)
const started = (name: string) => readFile(join(profile, `${name}.txt`), 'utf8').catch(() => '')

it('reads the server that the computer was set up for, and keeps the teacher’s later choice', async () => {
  expect(await ask(`'get-default-server'`)).toBe(5)
  await tell(`'change-default-server', { defaultServer: 6 }`)
  await expect.poll(() => ask(`'get-default-server'`)).toBe(6)
  await tell(`'change-default-server', { defaultServer: 4294967295 }`)
  await expect.poll(() => ask(`'get-default-server'`)).toBe(-1)
})

it('opens a presentation by its name as it stands, and nothing else, and warns of an old add-in', async () => {
  await client.page.evaluate(`bridge.on('addin-not-support', () => (window.warned = true))`)
  const name = '第一讲 $(id); "a" .pptx'
  for (const path of ['/tools/format.sh', 'relative.pptx', `/lessons/${name}`]) {
    await tell(`'teacher-open-ppt', ${JSON.stringify({ name, path })}`)
  }
  await expect.poll(() => started('xdg-open')).toBe(`/lessons/${name}\n`)
  await expect.poll(() => client.page.evaluate('window.warned')).toBe(true)
})

it('knows which programs run, which hosts answer, and has the network reset by an administrator', async () => {
  expect(await ask(`'check-txmeet-launch', { name: 'node' }`)).toMatchObject({ pid: expect.any(String) })
  expect(await ask(`'check-txmeet-launch', { name: 'wemeetapp' }`)).toBeNull()
  const ping = (host: string) => ask(`'ping-host', { host: '${host}', count: 2, timeout: 5 }`)
  expect(await ping('www.lumora.example')).toMatchObject({ alive: true })
  expect(await ping('www.nowhere.invalid')).toEqual({ alive: false, avg: 'unknown' })
  expect(await ping('-f www.lumora.example')).toBe('refused')
  expect(await ask(`'reset-network'`)).toBe(true)
  expect(await started('pkexec')).toBe('netsh\nwinsock\nreset\n')
})
