import { type ComponentType, memo, Suspense, use } from 'react';
import { getModuleTitle, type RouteKey } from '@/app/modules.ts';
import { reloadApp } from '@/app/reload.ts';
import { Page, PageHeader } from '@/ui/index.ts';
import { ModuleErrorBoundary } from './error-boundary.tsx';
import { MODULE_SCREENS } from './module-screens.ts';
import { NOT_ON_THIS_DEVICE } from './not-on-this-device.ts';
import { UnderConstruction } from './under-construction.tsx';

/** Drawn again by what the module itself uses, not by every change in the frame around it. */
export const ModuleRoute = memo(({ route }: { route: RouteKey }) => (
  // With a key of its own, a module that failed doesn't leave its error to the next one.
  <ModuleErrorBoundary key={route} moduleName={route} onRetry={reloadForMissingFile}>
    <Suspense fallback={<ModuleLoadingFallback />}>
      <ModuleScreen route={route} />
    </Suspense>
  </ModuleErrorBoundary>
));

/** All that were asked for in this page, also those that didn't come. */
const requestedScreens = new Map<RouteKey, Promise<ComponentType>>();

function requestScreen(route: RouteKey): Promise<ComponentType> | undefined {
  const screen = requestedScreens.get(route) ?? MODULE_SCREENS[route]?.().catch(explainFailedLoad);
  if (screen) requestedScreens.set(route, screen);
  return screen;
}

/** Browsers remember that a file did not come: only a new page asks for it again, once there is a connection. */
function reloadForMissingFile({ message }: Error): void {
  if (message !== NOT_ON_THIS_DEVICE) return;
  const reload = ({ ok }: Response) => {
    if (ok) reloadApp();
  };
  fetch('/build-files.json', { cache: 'no-store' }).then(reload, () => {});
}

function explainFailedLoad(cause: unknown): never {
  throw new Error(NOT_ON_THIS_DEVICE, { cause });
}

function ModuleScreen({ route }: { route: RouteKey }) {
  const requested = requestScreen(route);
  if (!requested) return <ModuleUnderConstruction route={route} />;
  const Screen = use(requested);
  return <Screen />;
}

function ModuleUnderConstruction({ route }: { route: RouteKey }) {
  return (
    <Page>
      <PageHeader title={getModuleTitle(route)} />
      <UnderConstruction />
    </Page>
  );
}

function ModuleLoadingFallback() {
  return (
    <Page className="erp-module-loading">
      <p role="status">Carregando módulo…</p>
    </Page>
  );
}
