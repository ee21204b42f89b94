import { readFileSync } from 'node:fs';
import { defineConfig } from 'vite';

/** The background worker is one classic script at the site's root, with a name that never changes. */
export default defineConfig({
  publicDir: false,
  resolve: { tsconfigPaths: true },
  build: {
    outDir: 'dist/client',
    emptyOutDir: false,
    target: 'es2023',
    rolldownOptions: {
      input: 'src/worker/main.ts',
      output: { format: 'iife', entryFileNames: 'sw.js', postBanner: nameApplication },
    },
  },
});

/**
 * Browsers take a worker for new only when its text has changed, and pages that stay open hear of a new version of the
 * application by it alone.
 */
function nameApplication(): string {
  const page = readFileSync('dist/client/index.html', 'utf8');
  return `// ${page.match(/\/assets\/index-[\w-]+\.js/)?.[0]}`;
}
