/*
 * Checks how the client deals with the computer around it: the registry, other programs and the
 * network. Registry values come from a file in the client's profile, and fake programs record what
 * they were started with, so the tests can compare what the client was given with what it reported
 * or ran. Both are prepared before the client starts.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import type { Rig } from '../support/rig'

/** A client on a computer that was set up for server 5 and has an old add-in. */
async function clientWithRegistry(rig: Rig): Promise<ClientUnderTest> {
  const profile = await rig.folder()
  const registry = {
    'HKLM\\SOFTWARE\\Lumora': { ConfigIndex: 5, ConfigIndexDateTime: '2024-01-01T08:00:00.000Z' },
    'HKLM\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\lumora': { DisplayVersion: '4.9.1' },
  }
  // This mkdir is not recursive and rejects if the folder exists, so the profile must be a fresh
  // one.
  await mkdir(join(profile, 'client'))
  await writeFile(join(profile, 'client/registry.json'), JSON.stringify(registry))
  return rig.client({ profile })
}

it('reads the server that the computer was set up for, and keeps the teacher’s later choice', async ({
  rig,
  skip,
}) => {
  skip(process.platform !== 'linux', 'needs the registry file, which only Linux uses')
  const client = await clientWithRegistry(rig)
  expect(await client.invoke('get-default-server')).toBe(5)
  await client.send('change-default-server', { defaultServer: 6 })
  await expect.poll(() => client.invoke('get-default-server')).toBe(6)
  // 4294967295 is 2^32 - 1, with all 32 bits set. Read as a signed 32-bit number, that is -1,
  // which is what the client must report.
  await client.send('change-default-server', { defaultServer: 4294967295 })
  await expect.poll(() => client.invoke('get-default-server')).toBe(-1)
})

it('opens a presentation by its literal name, and nothing else, and warns of an old add-in', async ({
  rig,
}) => {
  const opened = await rig.fakeProgram('xdg-open')
  const client = await clientWithRegistry(rig)
  await client.page.evaluate(`bridge.on('addin-not-support', () => (window.warned = true))`)
  // Holds what a shell would act on: a command substitution, a semicolon, quotes and spaces. It
  // arrives unchanged only if no shell parses it.
  const name = '第一讲 $(id); "a" .pptx'
  // The two paths to be ignored go first. Once the last one has been opened, an exact list of one
  // entry shows that they were passed over.
  for (const path of ['/tools/format.sh', 'relative.pptx', `/lessons/${name}`]) {
    await client.send('teacher-open-ppt', { name, path })
  }
  await expect.poll(opened).toEqual([`/lessons/${name}`])
  await expect.poll(() => client.page.evaluate('window.warned')).toBe(true)
})

it('knows which programs run, which hosts answer, and has the network reset by an administrator', async ({
  rig,
}) => {
  const runAsAdmin = await rig.fakeProgram('pkexec')
  // A developer's proxy knows nothing of the stand-in service.
  const client = await rig.client({ env: { https_proxy: 'http://127.0.0.1:9' } })
  expect(await client.page.evaluate(`fetch('https://www.lumora.example').then(reply => reply.ok)`)).toBe(true)
  // The tests themselves run on Node, so a process of this name is sure to exist.
  expect(await client.invoke('check-txmeet-launch', { name: 'node' })).toMatchObject({
    pid: expect.any(String),
  })
  expect(await client.invoke('check-txmeet-launch', { name: 'no-such-program' })).toBeNull()
  const ping = (host: string) => client.invoke('ping-host', { host, count: 2, timeout: 5 })
  expect(await ping('www.lumora.example')).toMatchObject({ alive: true })
  // The .invalid domain is reserved and never resolves, so this host can't answer on any network.
  expect(await ping('www.nowhere.invalid')).toEqual({ alive: false, avg: 'unknown' })
  // A host that starts with a dash could be taken for an option of ping, so the call has to fail.
  await expect(ping('-f www.lumora.example')).rejects.toThrow()
  expect(await client.invoke('reset-network')).toBe(true)
  expect(await runAsAdmin()).toEqual(['netsh', 'winsock', 'reset'])
})
