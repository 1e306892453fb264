import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { iconsPlugin } from './scripts/icons.ts'
import { alias } from './vite.config.ts'

export default defineConfig({
  resolve: { alias },
  cacheDir: '.cache/vite',
  plugins: [vue(), iconsPlugin()],
  test: {
    projects: [
      {
        extends: true,
        test: { name: 'unit', include: ['{src,service,scripts}/**/*.test.ts'] },
      },
      {
        // Journeys start the real client, so they share the machine's cores sparingly and wait longer.
        extends: true,
        test: {
          name: 'journeys',
          include: ['test/**/*.test.ts'],
          globalSetup: 'test/support/built-client.ts',
          testTimeout: 90_000,
          hookTimeout: 90_000,
          maxWorkers: 3,
          // A machine that is busy with something else may hold up a browser for half a minute.
          retry: process.env['CI'] ? 2 : 0,
        },
      },
    ],
  },
})
