/*
 * Runs the service on a free port with a temporary data folder and sends it one error through the
 * shared reporter and one minidump as a plain form post. It then reads both back from the
 * service's journal.
 */
import { createErrorReporter } from '@/shared/error-reports'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { startService } from './service'

it('takes the errors and crash dumps that a client reports', async () => {
  const data = await mkdtemp(join(tmpdir(), 'reports-'))
  const { service, address, close } = await startService({ port: 0, data })
  const host = `${address}/_host/crash.lumora.example`

  // The reporter's address carries the key before the host and the project as its last part, so
  // `//` becomes `//publickey@` and `/42` is appended.
  const report = createErrorReporter(`${host.replace('//', '//publickey@')}/42`, {
    release: '6.2.2',
    tags: {},
  })
  // Awaited before the dump is sent, because the expectation below depends on the order of the two
  // entries.
  await report(new TypeError('no lesson'))
  const dump = new FormData()
  dump.append('upload_file_minidump', new Blob(['MDMP']), 'a.dmp')
  await fetch(`${host}/api/42/minidump/?sentry_key=publickey`, { method: 'POST', body: dump })

  const received = service.journal.read().map(entry => 'body' in entry && entry.body)
  expect(received).toMatchObject([
    { project: '42', events: [{ release: '6.2.2', exception: { values: [{ value: 'no lesson' }] } }] },
    { project: '42', bytes: expect.any(Number) },
  ])
  await close()
  await rm(data, { recursive: true })
})
