import { defineConfig } from 'vitest/config';

export default defineConfig({
  resolve: { tsconfigPaths: true },
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'server/**/*.test.ts', 'tests/**/*.test.ts'],
    env: { TZ: 'America/Sao_Paulo' },
    restoreMocks: true,
    // Password derivations and in-memory databases take their time on a busy machine.
    testTimeout: 30_000,
  },
});
