import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import packageJson from './package.json' with { type: 'json' };
import { assetFileNames } from './scripts/asset-names.ts';
import { developmentServices } from './server/development.ts';

export default defineConfig({
  plugins: [react(), listBuildFiles(), developmentServices()],
  resolve: { tsconfigPaths: true },
  define: {
    'import.meta.env.VITE_APP_VERSION': JSON.stringify(packageJson.version),
    'import.meta.env.VITE_BUILD_COMMIT': JSON.stringify(shortCommit()),
    'import.meta.env.VITE_BUILD_TIME': JSON.stringify(new Date().toISOString()),
  },
  build: {
    outDir: 'dist/client',
    target: 'es2023',
    rolldownOptions: {
      output: {
        assetFileNames,
        // Libraries change less often than the application: devices keep them over its updates.
        codeSplitting: {
          groups: [
            {
              name: 'libraries',
              test: /node_modules[\\/](react|react-dom|scheduler|dexie|lucide-react)[\\/]/,
            },
          ],
        },
      },
    },
  },
});

/** The page fetches what this list names in idle time, so that modules never opened work offline too. */
function listBuildFiles(): Plugin {
  return {
    name: 'list-build-files',
    apply: 'build',
    generateBundle(_options, bundle) {
      const pictures = readdirSync('public', { recursive: true, encoding: 'utf8' })
        .filter((file) => /\.(png|jpg|svg|ico)$/.test(file))
        .map((file) => file.replaceAll('\\', '/'));
      const files = [...Object.keys(bundle), ...pictures]
        .filter((file) => !file.endsWith('.html') && !file.endsWith('.map'))
        // Larger than all screens together: on a weak line after an update, these would hold them up.
        .sort((one, other) => Number(one.includes('/pdf-')) - Number(other.includes('/pdf-')))
        .map((file) => `/${file}`);
      this.emitFile({ type: 'asset', fileName: 'build-files.json', source: JSON.stringify(files) });
    },
  };
}

function shortCommit(): string {
  try {
    return execFileSync('git', ['rev-parse', '--short', 'HEAD'], { stdio: ['ignore', 'pipe', 'ignore'] })
      .toString()
      .trim();
  } catch {
    return '';
  }
}
