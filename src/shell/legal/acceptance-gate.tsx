import { type ComponentType, useEffect, useState } from 'react';
import { legalAcceptances } from '@/container/index.ts';
import type { AcceptanceDialogProps } from './acceptance-dialog.tsx';
import { legalAcceptanceLogger } from './log.ts';

/** Stands before the application until the clinic has accepted the current legal documents. */
export function LegalAcceptanceGate({ userLogin }: { userLogin: string }) {
  const [Dialog, setDialog] = useState<ComponentType<AcceptanceDialogProps> | null>(null);

  useEffect(() => {
    let isShown = true;
    const show = (found: ComponentType<AcceptanceDialogProps> | null) => {
      if (isShown) setDialog(() => found);
    };
    findRequiredDialog().then(show, (error: unknown) => {
      // A clinic must not be locked out of its records by this.
      legalAcceptanceLogger.warn('Falha ao ler o aceite legal; gate não será exibido.', { error });
      show(null);
    });
    return () => {
      isShown = false;
    };
  }, []);

  return Dialog && <Dialog userLogin={userLogin} onAccepted={() => setDialog(null)} />;
}

/** The documents are long, and read once: they are loaded only for somebody who has to read them. */
async function findRequiredDialog(): Promise<ComponentType<AcceptanceDialogProps> | null> {
  if (await legalAcceptances.hasAcceptedRequiredLegalDocuments()) return null;
  return (await import('./acceptance-dialog.tsx')).AcceptanceDialog;
}
