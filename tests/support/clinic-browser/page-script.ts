import { build } from 'vite';

export interface PageScript {
  /** Its exports are members of the global `testPage`. */
  readonly code: string;
  readonly styles: string;
}

/** Builds what only tests put into a page: the application as it is built knows nothing of it. */
export async function buildPageScript(entry: string): Promise<PageScript> {
  const built = await build({
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    resolve: { tsconfigPaths: true },
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      write: false,
      target: 'es2023',
      lib: { entry, formats: ['iife'], name: 'testPage', fileName: 'page' },
    },
  });
  const files = [built].flat().flatMap((result) => ('output' in result ? result.output : []));
  const script = files.find((file) => file.type === 'chunk');
  if (!script) throw new Error(`Nothing was built from ${entry}.`);
  const styles = files.filter((file) => file.type === 'asset').map(({ source }) => String(source));
  return { code: script.code, styles: styles.join('\n') };
}
