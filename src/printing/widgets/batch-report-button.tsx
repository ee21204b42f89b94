import { useState } from 'react';
import { useAppField } from '@/app/app-state.tsx';
import { attempt, type FailureText } from '@/app/outcomes.ts';
import { batchDossierPrinting } from '@/container/index.ts';
import { NO_WINDOW_MESSAGE } from '@/platform/printing.ts';
import { Button } from '@/ui/index.ts';
import { NO_BATCH_TO_PRINT } from '../model/batch-dossier/dossier-facts.ts';

interface BatchReportButtonProps {
  batchCloseId: string;
  disabled?: boolean;
  failed?: FailureText;
}

/** Prints the dossier of a batch, or of the one that took its place, in a window of its own. */
export function BatchReportButton({
  batchCloseId,
  disabled = false,
  failed = describeFailure,
}: BatchReportButtonProps) {
  const user = useAppField('currentUser');
  const [isPrinting, setPrinting] = useState(false);

  async function print(): Promise<void> {
    setPrinting(true);
    await attempt(async () => {
      await batchDossierPrinting.orchestrateBatchCloseDossierPrint({
        batchCloseId,
        printedBy: user ?? undefined,
      });
      return {};
    }, failed);
    setPrinting(false);
  }

  return (
    <Button tone="secondary" disabled={disabled || isPrinting} onClick={print}>
      {isPrinting ? 'Gerando relatório...' : 'Imprimir relatório do lote'}
    </Button>
  );
}

/** These two say what to do; the others stand in the print window, with their technical detail. */
function describeFailure(message: string): string {
  const isPlain = message === NO_WINDOW_MESSAGE || message === NO_BATCH_TO_PRINT;
  return isPlain ? message : 'Não foi possível imprimir o relatório do lote.';
}
