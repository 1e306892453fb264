/** The stand-in service by itself, for clients and tests that are started by hand: npm run service -- --port=N */
import { parseArgs } from 'node:util'
import { resolverRules } from '../service/core/address'
import { buildAll } from './build'
import { launchService } from './launch'

const { values } = parseArgs({ options: { port: { type: 'string', default: '0' } } })

await buildAll()
const service = await launchService('.cache/service', Number(values.port))
console.log(service.greeting.join('\n'))
console.log(`
A client joins it with: npm start -- --service=${service.address}
To reach it from another browser, start that with:
  --host-resolver-rules="${resolverRules(service.port)}"
  --ignore-certificate-errors-spki-list=${service.spki}
Behind a proxy also: --no-proxy-server`)

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => void service.stop().then(() => process.exit(0)))
}
