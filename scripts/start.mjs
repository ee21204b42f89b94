import { build } from './build.mjs';
import { installWhatIsMissing, run } from './setup.mjs';

installWhatIsMissing();
build();
// Many exported A1 certificates still use an encryption that Node opens only with this flag.
run('node', ['--openssl-legacy-provider', 'dist/server/main.js', ...process.argv.slice(2)]);
