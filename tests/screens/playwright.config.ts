import { defineConfig } from '@playwright/test';
import type { Look } from './looks.ts';
import { LOOKS, ORIGIN, PORT } from './looks.ts';

/** Takes pictures of the application as a clinic gets it, with ten years of records. */
export default defineConfig<object, { look: Look }>({
  testDir: '.',
  testMatch: '*.screens.ts',
  outputDir: '../../.cache/screens-failures',
  globalSetup: './prepare.ts',
  globalTeardown: './contact-sheet.ts',
  reporter: 'list',
  workers: LOOKS.length,
  timeout: 120_000,
  use: { baseURL: ORIGIN, actionTimeout: 15_000 },
  projects: LOOKS.map((look) => ({ name: look.name, use: { look } })),
  webServer: {
    command: `node dist/server/main.js --port ${PORT} --data .cache/screens-server`,
    cwd: '../..',
    url: ORIGIN,
  },
});
