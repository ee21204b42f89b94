/*
 * Draws the button that prints one batch's dossier, and swaps its label while the hook reports
 * printing.
 */
import { Button } from '@/ui/index.ts';
import { useBatchReport } from './use-batch-report.ts';

export function BatchReportButton({ batchCloseId }: { batchCloseId: string }) {
  const { isPrinting, print } = useBatchReport();
  return (
    <Button onClick={() => print(batchCloseId)}>
      {isPrinting ? 'Gerando relatório...' : 'Imprimir relatório do lote'}
    </Button>
  );
}
