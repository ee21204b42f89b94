import '@/platform/older-browsers.ts';
import '@/platform/other-windows.ts';
import '@/ui/styles/index.css';
import { StrictMode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { AppStateProvider, INITIAL_APP_STATE } from '@/app/app-state.tsx';
import { readModuleFromLocation } from '@/app/module-urls.ts';
import { reloadApp } from '@/app/reload.ts';
import { connectPageServices, leaveReplacedDatabase } from '@/container/index.ts';
import { StepUpAuthProvider } from '@/identity/widgets/step-up.tsx';
import { onRestoreElsewhere } from '@/platform/restore-marker.ts';
import { countPulledItems } from '@/sync/widgets/sync-centre/pulled-item-stats.ts';
import { AppRoot } from './app-root.tsx';
import { followDatabaseTakeover } from './start-up/database-takeover.ts';
import { setRequiredClientUpdate } from './updates/required-client-update.ts';
import { watchPageUse } from './worker-registration/page-use.ts';
import { requestWorkerSync } from './worker-registration/worker-sync.ts';

declare global {
  /** Kept across evaluations of this file: a second root in one element would show two applications. */
  var __ostrelVidodaRoot__: Root | undefined;
}

// A print window that is still empty loads this page from its own address, behind the document to be printed.
const isPrintWindow = window.opener !== null && window.location.pathname.startsWith('/print-runtime/');
if (!isPrintWindow) {
  connectPageServices({ requestWorkerSync, setRequiredClientUpdate });
  watchPageUse();
  countPulledItems();
  followDatabaseTakeover();
  // Only this ends what the page has under way: its saves would land among the restored records.
  onRestoreElsewhere(() => {
    leaveReplacedDatabase();
    reloadApp();
  });
  renderApp();
}

function renderApp(): void {
  const container = document.getElementById('root');
  if (!container) throw new Error('[main] Container #root não encontrado.');
  globalThis.__ostrelVidodaRoot__ ??= createRoot(container);
  // The address is read before the first render, which writes the shown module back into it.
  const activeModule = readModuleFromLocation(window.location);
  globalThis.__ostrelVidodaRoot__.render(
    <StrictMode>
      <AppStateProvider initialState={{ ...INITIAL_APP_STATE, activeModule }}>
        <StepUpAuthProvider>
          <AppRoot />
        </StepUpAuthProvider>
      </AppStateProvider>
    </StrictMode>,
  );
}
