import type { BrowserDescription } from '@/shared/sfu-messages'

/** Both shells are Chromium, so there is no other engine to tell apart. */
export function describeBrowser(): BrowserDescription {
  const version = /Chrom(?:e|ium)\/([\d.]+)/.exec(navigator.userAgent)?.[1]
  return version ? { flag: 'chrome', name: 'Chrome', version } : { flag: 'unknown', name: '', version: '' }
}
