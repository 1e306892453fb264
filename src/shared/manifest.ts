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
  releaseName: '更新通知',
  /** Lines of the update dialog, separated by ";". */
  releaseNotes: [
    '当前版本推出了一系列新功能，高效助力备课与教学。',
    '同时我们对已知问题进行了优化，使用体验更加流畅。',
    '诚邀您更新使用！',
  ].join(';'),
} as const

/** The files and folders of the built project that make up the installed client. */
export const programFiles = [
  'package.json',
  'out/main',
  'out/preload',
  'out/renderer',
  'out/update-key.pem',
  'static',
]
