/*
 * Shows a notice while a store outside React reports that an update is required. A native
 * application is sent to the installer's download, a browser page reloads itself. Dismissing hides
 * the notice without touching the store.
 */
import { useState, useSyncExternalStore } from 'react';
import { reloadApp } from '@/app/reload.ts';
import { openExternalUrl } from '@/platform/external-links.ts';
import { isNativePlatform } from '@/platform/native/bridge.ts';
import { Button } from '@/ui/index.ts';
import { isClientUpdateRequired, subscribeRequiredClientUpdate } from './required-client-update.ts';
import { INSTALLER_DOWNLOAD_URL } from './update-manifest.ts';
import './updates.css';

/** Asks for the update that the clinic's server requires; work goes on meanwhile. */
export function ClientUpdateBanner() {
  // The subscription makes the notice appear when the requirement turns up after this component
  // has mounted.
  const isRequired = useSyncExternalStore(subscribeRequiredClientUpdate, isClientUpdateRequired);
  // Kept in component state only, so the notice returns after a reload if the update is still
  // required.
  const [isDismissed, setIsDismissed] = useState(false);
  // Stands below the hooks because React needs the same hooks to run in every render.
  if (!isRequired || isDismissed) return null;

  return (
    <div className="update-banner tone-info" role="status">
      {isNativePlatform() ? (
        <>
          <p>
            Há uma versão mais nova do aplicativo. Baixe quando puder — você pode continuar trabalhando
            normalmente.
          </p>
          <Button tone="primary" size="sm" onClick={() => openExternalUrl(INSTALLER_DOWNLOAD_URL)}>
            Baixar atualização
          </Button>
        </>
      ) : (
        <>
          <p>
            Há uma versão mais nova do sistema. Recarregue quando puder — você pode continuar trabalhando
            normalmente.
          </p>
          <Button tone="primary" size="sm" onClick={reloadApp}>
            Recarregar agora
          </Button>
        </>
      )}
      <Button
        tone="ghost"
        size="sm"
        aria-label="Dispensar aviso de atualização"
        onClick={() => setIsDismissed(true)}
      >
        Dispensar
      </Button>
    </div>
  );
}
