import { build } from 'vite';
import { assetFileNames } from '../../../scripts/asset-names.ts';

/**
 * Builds a script that only tests put into a page: the application as it is built knows nothing of it. Its
 * exports are members of the global `testPage`.
 */
export async function buildPageScript(entry: string): Promise<string> {
  const built = await build({
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    resolve: { tsconfigPaths: true },
    define: { 'process.env.NODE_ENV': '"production"', 'import.meta.url': '""' },
    build: {
      write: false,
      target: 'es2023',
      lib: { entry, formats: ['iife'], name: 'testPage', fileName: 'page' },
      // The built application serves them under the same names.
      rolldownOptions: { output: { assetFileNames } },
    },
  });
  const files = [built].flat().flatMap((result) => ('output' in result ? result.output : []));
  const script = files.find((file) => file.type === 'chunk');
  if (!script) throw new Error(`Nothing was built from ${entry}.`);
  return script.code;
}
