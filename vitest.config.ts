import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['src/**/*.test.ts', 'test/**/*.test.ts'],
    setupFiles: ['test/setup.ts'],
    // All files share one loaded core: what a test sets for the whole process, it sets back.
    isolate: false,
    testTimeout: 30_000,
    hookTimeout: 30_000,
    // Shops run on Indonesian phones; a fixed zone also keeps local dates the same on every machine.
    env: { TZ: 'Asia/Jakarta' },
  },
})
