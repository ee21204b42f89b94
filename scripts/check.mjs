/*
 * Each step ends the process when it fails, so the unit tests run last, on code that passed the
 * rest.
 */
import { checkModelOrder } from './model-order.mjs';
import { installWhatIsMissing, run } from './setup.mjs';

/** Types, lint and unit tests. */
export function check(...vitestOptions) {
  run('npx', ['tsc']);
  run('npx', ['biome', 'check', '.']);
  checkModelOrder();
  run('npx', ['vitest', 'run', ...vitestOptions]);
}

if (import.meta.filename === process.argv[1]) {
  installWhatIsMissing();
  check('--reporter=dot');
}
