/*
 * Bundles server/main.ts, together with the packages it imports, into dist/server/main.js for Node
 * 20.
 */
import { defineConfig } from 'vite';

export default defineConfig({
  publicDir: false,
  resolve: { tsconfigPaths: true },
  ssr: { noExternal: true },
  build: {
    ssr: 'server/main.ts',
    outDir: 'dist/server',
    target: 'node20',
    rolldownOptions: { output: { entryFileNames: 'main.js' } },
  },
});
