/*
 * Starts Vite with the caller's own options, once the packages are installed.
 */
import { installWhatIsMissing, run } from './setup.mjs';

installWhatIsMissing();
run('npx', ['vite', ...process.argv.slice(2)]);
