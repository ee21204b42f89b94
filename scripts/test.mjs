/*
 * Runs the unit tests, then the browser tests on a fresh build, and adds up their two JSON reports
 * in one line. A failing run ends the process before that line is printed.
 */
import { readFileSync } from 'node:fs';
import { build } from './build.mjs';
import { check } from './check.mjs';
import { findOrInstallChromium, installWhatIsMissing, run } from './setup.mjs';

installWhatIsMissing();
const chromium = findOrInstallChromium();

const unitReport = '.cache/unit-tests.json';
check('--reporter=dot', '--reporter=json', `--outputFile.json=${unitReport}`);

build();
const browserReport = '.cache/browser-tests.json';
// The list goes to the terminal; the JSON goes to the file named in the environment.
run('npx', ['playwright', 'test', '--reporter=list,json'], {
  env: {
    ...process.env,
    PLAYWRIGHT_JSON_OUTPUT_FILE: browserReport,
    ...(chromium ? { CHROMIUM_PATH: chromium } : {}),
  },
});

const unit = JSON.parse(readFileSync(unitReport, 'utf8'));
const browser = JSON.parse(readFileSync(browserReport, 'utf8')).stats;
console.log(
  `${unit.numPassedTests + browser.expected} passed, ${unit.numFailedTests + browser.unexpected} failed`,
);
