import { type ComponentType, memo, useEffect, useState } from 'react';
import type { RouteKey } from '@/app/modules.ts';
import { reloadApp } from '@/app/reload.ts';
import { Page } from '@/ui/index.ts';
import { ModuleErrorBoundary } from './error-boundary.tsx';
import { MODULE_SCREENS } from './module-screens.ts';
import { NOT_ON_THIS_DEVICE } from './not-on-this-device.ts';

/** Drawn again by what the module itself uses, not by every change in the frame around it. */
export const ModuleRoute = memo(({ route }: { route: RouteKey }) => (
  // With a key of its own, a module that failed doesn't leave its error to the next one.
  <ModuleErrorBoundary key={route} moduleName={route} onRetry={reloadForMissingFile}>
    <ModuleScreen route={route} />
  </ModuleErrorBoundary>
));

/** Those that have come to this page: they show at once. */
const loadedScreens = new Map<RouteKey, ComponentType>();

/** Browsers remember that a file did not come: only a new page asks for it again, once there is a connection. */
function reloadForMissingFile({ message }: Error): void {
  if (message !== NOT_ON_THIS_DEVICE) return;
  const reload = ({ ok }: Response) => {
    if (ok) reloadApp();
  };
  fetch('/build-files.json', { cache: 'no-store' }).then(reload, () => {});
}

/**
 * The screen is kept in ordinary state: behind a `Suspense` whose fallback has shown, React holds it back for 300 ms
 * after it has come.
 */
function ModuleScreen({ route }: { route: RouteKey }) {
  const load = MODULE_SCREENS[route];
  const [Screen, setScreen] = useState(() => loadedScreens.get(route));
  const [failure, setFailure] = useState<Error>();
  useEffect(() => {
    if (loadedScreens.has(route)) return;
    load().then(
      (loaded) => {
        loadedScreens.set(route, loaded);
        setScreen(() => loaded);
      },
      (cause: unknown) => setFailure(new Error(NOT_ON_THIS_DEVICE, { cause })),
    );
  }, [route, load]);
  if (failure) throw failure;
  return Screen ? <Screen /> : <ModuleLoadingFallback />;
}

function ModuleLoadingFallback() {
  return (
    <Page className="erp-module-loading">
      <p role="status">Carregando módulo…</p>
    </Page>
  );
}
