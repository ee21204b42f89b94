import { build } from './build.mjs';
import { findOrInstallChromium, installWhatIsMissing, run } from './setup.mjs';

/** Options go to the test tool: "npm run bench -- -g clients" measures one thing alone. */
const options = process.argv.slice(2);

installWhatIsMissing();
const chromium = findOrInstallChromium();
build();
run('npx', ['playwright', 'test', '--config', 'tests/bench/playwright.config.ts', ...options], {
  env: { ...process.env, ...(chromium ? { CHROMIUM_PATH: chromium } : {}) },
});
