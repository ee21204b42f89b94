import { rmSync } from 'node:fs';
import { installWhatIsMissing, run } from './setup.mjs';

/** The client, its background worker, and the small server that hosts them. */
export function build() {
  rmSync('dist', { recursive: true, force: true });
  for (const config of ['vite.config.ts', 'vite.worker.config.ts', 'vite.server.config.ts']) {
    run('npx', ['vite', 'build', '--config', config, '--logLevel', 'warn']);
  }
}

if (import.meta.filename === process.argv[1]) {
  installWhatIsMissing();
  build();
}
