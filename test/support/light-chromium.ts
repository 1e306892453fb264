import { existsSync } from 'node:fs'
import { findChromium } from '@/shell/chromium/browser'

const headlessShell = '/usr/lib/chromium/chromium-headless-shell'

/**
 * Debian's Chromium without the browser around the pages, or else the whole one. It starts with a quarter of the
 * CPU time, but gives pages no camera, microphone or screen. Only for journeys: the bench and the soak measure the
 * whole one.
 */
export const findLightChromium = () =>
  process.env['VITEST'] && existsSync(headlessShell) ? headlessShell : findChromium()

/** Two processes fewer for each client. */
export const lightArgs = ['--in-process-gpu', '--enable-features=NetworkServiceInProcess2']
