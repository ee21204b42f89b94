import { useState } from 'react';
import { useAppField } from '@/app/app-state.tsx';
import { attempt, type FailureText } from '@/app/outcomes.ts';
import { batchDossierPrinting } from '@/container/printing.ts';
import { NO_WINDOW_MESSAGE } from '@/platform/printing.ts';
import { NO_BATCH_TO_PRINT } from '../model/batch-dossier/dossier-facts.ts';

export interface BatchReport {
  isPrinting: boolean;
  /** Prints the dossier of the batch, or of the one that took its place, in a window of its own. */
  print(batchCloseId: string): Promise<void>;
}

export function useBatchReport(failed: FailureText = describeFailure): BatchReport {
  const user = useAppField('currentUser');
  const [isPrinting, setPrinting] = useState(false);

  async function print(batchCloseId: string): Promise<void> {
    setPrinting(true);
    await attempt(async () => {
      const printedBy = user ? { ...user, userId: user.id } : undefined;
      await batchDossierPrinting.orchestrateBatchCloseDossierPrint({ batchCloseId, printedBy });
      return {};
    }, failed);
    setPrinting(false);
  }

  return { isPrinting, print };
}

/** These two say what to do; the others stand in the print window, with their technical detail. */
function describeFailure(message: string): string {
  const isPlain = message === NO_WINDOW_MESSAGE || message === NO_BATCH_TO_PRINT;
  return isPlain ? message : 'Não foi possível imprimir o relatório do lote.';
}
