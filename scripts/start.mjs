import { build } from './build.mjs';
import { installWhatIsMissing, run } from './setup.mjs';

installWhatIsMissing();
build();
run('node', ['dist/server/main.js', ...process.argv.slice(2)]);
