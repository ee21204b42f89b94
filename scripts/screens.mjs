import { rmSync } from 'node:fs';
import { browseBuild } from './browse-build.mjs';

/** Options go to the test tool: "npm run screens -- -g clientes" takes the pictures of one module anew. */
const options = process.argv.slice(2);

if (options.length === 0) rmSync('.screens', { recursive: true, force: true });
browseBuild('screens', options);
