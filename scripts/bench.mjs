import { browseBuild } from './browse-build.mjs';

/** Options go to the test tool: "npm run bench -- -g clients" measures one thing alone. */
browseBuild('bench', process.argv.slice(2));
