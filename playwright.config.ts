import { defineConfig, devices } from '@playwright/test';
import { DEVELOPMENT_ORIGIN, DEVELOPMENT_PORT, TESTED_PORT } from './tests/support/clinic-browser/address.ts';

const executablePath = process.env['CHROMIUM_PATH'];

/** The application's tests use the production build, as a clinic gets it; the UI kit's use its gallery. */
export default defineConfig({
  testDir: 'tests/browser',
  outputDir: 'test-results',
  fullyParallel: true,
  forbidOnly: Boolean(process.env['CI']),
  workers: 4,
  // A machine that stalls for a moment is no fault of the change; the report names the test as flaky.
  retries: process.env['CI'] ? 1 : 0,
  timeout: 90_000,
  // What a calm machine shows at once may take a busy one longer than the usual five seconds.
  expect: { timeout: 15_000 },
  use: {
    locale: 'pt-BR',
    timezoneId: 'America/Sao_Paulo',
    trace: 'retain-on-failure',
    launchOptions: executablePath ? { executablePath } : {},
  },
  projects: [
    {
      name: 'ui-kit',
      testMatch: 'ui-kit.spec.ts',
      use: { ...devices['Desktop Chrome'], baseURL: DEVELOPMENT_ORIGIN },
    },
    {
      name: 'application',
      testIgnore: 'ui-kit.spec.ts',
      use: { ...devices['Desktop Chrome'], baseURL: `http://localhost:${TESTED_PORT}` },
    },
  ],
  webServer: [
    {
      command: `node dist/server/main.js --port ${TESTED_PORT} --data .cache/test-server --test-controls`,
      url: `http://localhost:${TESTED_PORT}`,
      reuseExistingServer: false,
    },
    {
      command: `npx vite --port ${DEVELOPMENT_PORT} --strictPort --bypass-lock`,
      url: `${DEVELOPMENT_ORIGIN}/tests/browser/gallery.html`,
      reuseExistingServer: false,
    },
  ],
});
