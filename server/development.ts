import type { Plugin } from 'vite';
import { isCentralCall, isLookup } from './service-paths.ts';
import type { Services } from './services.ts';

/** Puts the server's services, with the test controls, into Vite's development server. */
export function developmentServices(dataFolder = '.data/development'): Plugin {
  return {
    name: 'development-services',
    apply: 'serve',
    configureServer(vite) {
      async function open(): Promise<Services> {
        // Loaded by Vite: an import here would become a part of its configuration, which knows no "@/".
        const { openServices } = await vite.ssrLoadModule('/server/services.ts');
        return openServices({ dataFolder, testControls: true });
      }

      // Opened by the first call: while Vite restarts, its predecessor still holds the folder.
      let services: Promise<Services> | undefined;
      vite.httpServer?.once('close', () => services?.then(({ close }) => close(), console.error));
      vite.middlewares.use((request, response, next) => {
        if (!isCentralCall(request.url) && !isLookup(request.url)) return next();
        services ??= open();
        services.then(({ handle }) => handle(request, response)).catch(next);
      });
    },
  };
}
