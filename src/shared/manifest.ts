import { name, version, description } from '../../package.json'

/** The client's own description. `version` is what updates, crash reports and usage reports name. */
export const packageManifest = {
  name: 'Lumora',
  version,
  description,
  buildVersion: `${version}.6694`,
  packageName: name,
  protocol: 'lumora',
  schemes: ['lumora', 'lmr'],
} as const
