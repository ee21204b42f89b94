import { defineConfig } from '@playwright/test';
import { APPLICATION, APPLICATION_PORT } from '../support/clinic-browser/address.ts';
import { LOOKS, type Look } from './looks.ts';
import { TEST_PAGES, TEST_PAGES_PORT } from './test-pages.ts';

/** Takes pictures of the application as a clinic gets it, with ten years of records. */
export default defineConfig<object, { look: Look }>({
  testMatch: '*.screens.ts',
  outputDir: '../../.cache/screens-failures',
  globalSetup: '../support/clinic-browser/prepare.ts',
  globalTeardown: './contact-sheet.ts',
  reporter: 'list',
  workers: LOOKS.length,
  // What a calm machine shows in a second may take a busy one a minute.
  timeout: 240_000,
  expect: { timeout: 60_000 },
  use: { actionTimeout: 60_000 },
  projects: LOOKS.map((look) => ({ name: look.name, use: { look } })),
  webServer: [
    {
      command: `node dist/server/main.js --port ${APPLICATION_PORT} --data .cache/browsed-server`,
      cwd: '../..',
      url: APPLICATION,
    },
    {
      command: `npx vite --port ${TEST_PAGES_PORT} --strictPort --bypass-lock`,
      cwd: '../..',
      url: `${TEST_PAGES}/gallery.html`,
    },
  ],
});
