import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['src/**/*.test.ts', 'test/**/*.test.ts'],
    setupFiles: ['test/setup.ts'],
    // Shops run on Indonesian phones; a fixed zone also keeps local dates the same on every machine.
    env: { TZ: 'Asia/Jakarta' },
  },
})
