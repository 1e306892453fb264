import { packageManifest } from '@/shared/manifest'

console.log(packageManifest.name)
