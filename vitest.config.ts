import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'
import { folderForModules } from './tests/fixtures/keptModules.ts'
import { LongestFirst } from './tests/order.ts'

const alias = { '@': fileURLToPath(new URL('.', import.meta.url)).replace(/\/$/, '') }

export default defineConfig({
  resolve: { alias },
  test: {
    sequence: { sequencer: LongestFirst },
    experimental: { fsModuleCache: true, fsModuleCachePath: folderForModules() },
    projects: [
      {
        resolve: { alias },
        test: {
          name: 'unit',
          include: ['{common,host,making,ui,platform,engines,scripts}/**/*.test.{ts,tsx}'],
          setupFiles: ['tests/patience.ts'],
          testTimeout: 900_000,
          expect: { poll: { timeout: 240_000 } },
          hookTimeout: 400_000,
          retry: 1,
        },
      },
      {
        resolve: { alias },
        test: {
          name: 'app',
          include: ['tests/**/*.test.ts'],
          exclude: ['tests/**/*.live.test.ts'],
          globalSetup: ['tests/build.ts'],
          setupFiles: ['tests/patience.ts'],
          testTimeout: 900_000,
          expect: { poll: { timeout: 240_000 } },
          hookTimeout: 400_000,
          // A busy machine may lose a click now and then; what is broken fails twice, and the report names both.
          retry: 1,
          // The files of a worker share what they import.
          isolate: false,
          maxWorkers: 6,
          sequence: { groupOrder: 1 },
        },
      },
      // What plays in real time is measured alone.
      {
        resolve: { alias },
        test: {
          name: 'live',
          include: ['tests/**/*.live.test.ts'],
          globalSetup: ['tests/build.ts'],
          setupFiles: ['tests/patience.ts'],
          testTimeout: 900_000,
          expect: { poll: { timeout: 240_000 } },
          hookTimeout: 400_000,
          retry: 1,
          maxWorkers: 1,
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
})
