import { defineConfig } from '@playwright/test';
import { APPLICATION, APPLICATION_PORT } from '../support/clinic-browser/address.ts';

/** Measures one thing after the other: two at once would slow each other down. */
export default defineConfig({
  testMatch: '*.bench.ts',
  outputDir: '../../.cache/bench-failures',
  globalSetup: '../support/clinic-browser/prepare.ts',
  reporter: './table-reporter.ts',
  workers: 1,
  timeout: 600_000,
  use: { actionTimeout: 30_000 },
  webServer: {
    command: `node dist/server/main.js --port ${APPLICATION_PORT} --data .cache/browsed-server`,
    cwd: '../..',
    url: APPLICATION,
  },
});
