import { rmSync } from 'node:fs';
import { build } from './build.mjs';
import { findOrInstallChromium, installWhatIsMissing, run } from './setup.mjs';

/** Options go to the test tool: "npm run screens -- -g clientes" takes the pictures of one module anew. */
const options = process.argv.slice(2);

installWhatIsMissing();
const chromium = findOrInstallChromium();
build();
if (options.length === 0) rmSync('.screens', { recursive: true, force: true });
run('npx', ['playwright', 'test', '--config', 'tests/screens/playwright.config.ts', ...options], {
  env: { ...process.env, ...(chromium ? { CHROMIUM_PATH: chromium } : {}) },
});
