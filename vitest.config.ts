import vue from '@vitejs/plugin-vue'
import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'
import { iconsPlugin } from './scripts/icons.ts'
import { interval, timeout } from './test/support/waiting.ts'
import { alias } from './vite.config.ts'

export const testFolders = { unit: ['src', 'service', 'scripts', 'stand-ins'], journeys: 'test' }

/** Lessons in virtual time. They need no built client. */
const simulation = 'test/simulation'

export default defineConfig({
  resolve: { alias },
  cacheDir: '.cache/vite',
  plugins: [vue(), iconsPlugin()],
  test: {
    projects: [
      {
        extends: true,
        test: { name: 'simulation', include: [`${simulation}/**/*.test.ts`], testTimeout: 12 * timeout },
      },
      {
        extends: true,
        test: {
          name: 'unit',
          include: testFolders.unit.map(folder => `${folder}/**/*.test.ts`),
          // They run beside the type checks and the build, which leave them little of the machine.
          expect: { poll: { timeout, interval } },
          testTimeout: 6 * timeout,
          hookTimeout: 3 * timeout,
        },
      },
      {
        // Each journey starts the real client, which keeps more than one core busy.
        extends: true,
        test: {
          name: 'journeys',
          include: [`${testFolders.journeys}/**/*.test.ts`],
          exclude: [`${simulation}/**`],
          globalSetup: 'test/support/built-client.ts',
          // The files of a worker share their modules and a service, which each journey resets.
          isolate: false,
          expect: { poll: { timeout, interval } },
          testTimeout: 6 * timeout,
          hookTimeout: 3 * timeout,
          sequence: { groupOrder: 1 }, // after the unit tests
          maxWorkers: Math.max(1, Math.floor(availableParallelism() / 1.6)),
        },
      },
    ],
  },
})
