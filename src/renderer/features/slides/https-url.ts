import { deployment } from '@/shared/deployment'

/** Older decks name the storage by addresses without encryption, which pages may not load. */
export const getHttpsURL = (url: string): string =>
  Object.entries(deployment.objectStorage.legacyHosts).reduce(
    (text, [from, to]) => text.replace(from, to),
    url,
  )
