import { findServer } from '@/shared/service-constants'

/** A link that joins a lesson: `lumora://…?env=0&code=AB12C`. */
export interface LessonLink {
  /** Index of the server that the lesson is on. */
  env: number
  /** The lesson's invitation code. */
  code: string
}

/** Parses an untrusted link. Returns undefined for an unknown server or a malformed code. */
export function readLessonLink(link: string | null): LessonLink | undefined {
  const query = new URLSearchParams(link?.split('#')[0]?.split('?')[1])
  const env = query.get('env') ?? ''
  const code = query.get('code') ?? ''
  if (!/^\d+$/.test(env) || !findServer(env) || !/^[A-Za-z0-9]{5}$/.test(code)) return undefined
  return { env: Number(env), code }
}
