import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { startService } from './service'

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '0' },
    data: { type: 'string' },
    'update-key': { type: 'string' },
  },
})

const {
  service: _service,
  close,
  ...ready
} = await startService({
  port: Number(values.port),
  data: values.data ?? join(tmpdir(), 'lumora-service'),
  updateKey: values['update-key'],
})
console.log(`ready ${JSON.stringify(ready)}`)

const end = () => void close().then(() => process.exit(0))
process.on('SIGTERM', end)
// As a child it exits when its parent closes stdin. It ignores Ctrl+C, which reaches both, because the client
// still needs the service while it shuts down.
const isChild = !process.stdin.isTTY
process.on('SIGINT', () => isChild || end())
if (isChild) process.stdin.on('end', end).resume()
