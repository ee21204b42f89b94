import { build } from './build.mjs';
import { findOrInstallChromium, installWhatIsMissing, run } from './setup.mjs';

/** Builds the application and runs what a folder of `tests/` does with it in the browser. */
export function browseBuild(folder, options) {
  installWhatIsMissing();
  const chromium = findOrInstallChromium();
  build();
  run('npx', ['playwright', 'test', '--config', `tests/${folder}/playwright.config.ts`, ...options], {
    env: { ...process.env, ...(chromium ? { CHROMIUM_PATH: chromium } : {}) },
  });
}
