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
process.on('SIGINT', end)
// Started by another program, it goes when that one is gone, however that one ended.
if (!process.stdin.isTTY) process.stdin.on('end', end).resume()
