import { rmSync } from 'node:fs';
import { build } from './build.mjs';
import { findOrInstallChromium, installWhatIsMissing, run } from './setup.mjs';

/** Builds the application and runs what a folder of `tests/` does with it in the browser. */
export function browseBuild(folder, options) {
  installWhatIsMissing();
  const chromium = findOrInstallChromium();
  build();
  // The sync centre lists what the server did in earlier runs.
  rmSync('.cache/browsed-server', { recursive: true, force: true });
  run('npx', ['playwright', 'test', '--config', `tests/${folder}/playwright.config.ts`, ...options], {
    env: { ...process.env, ...(chromium ? { CHROMIUM_PATH: chromium } : {}) },
  });
}
