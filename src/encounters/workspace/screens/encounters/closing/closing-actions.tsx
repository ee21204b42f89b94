/*
 * Chooses the buttons by status: a quote can only be converted, a visit pending in a batch can go
 * back or be finalized, and others can be sent to a batch or finalized. They are disabled while
 * the form is being saved.
 */
import { Button } from '@/ui/index.ts';
import type { Closing } from './use-closing.ts';

/** The buttons that move an open visit on; which ones follows from its status. */
export function ClosingActions({ closing }: { closing: Closing }) {
  const { open, start, askToConvert, sendToBatch, finalize } = closing;
  const { status } = open.encounter;
  const isBusy = open.form.saving;
  if (status === 'quote') {
    return (
      <Button tone="primary" disabled={isBusy} onClick={askToConvert}>
        Iniciar
      </Button>
    );
  }
  // start is wrapped in an arrow because the click event would otherwise arrive as its first
  // argument and ask for a new opening date.
  return (
    <>
      {status === 'batch_pending' ? (
        <Button disabled={isBusy} onClick={() => start()}>
          Voltar atendimento
        </Button>
      ) : (
        <Button disabled={isBusy} onClick={sendToBatch}>
          Enviar lote
        </Button>
      )}
      <Button tone="primary" disabled={isBusy} onClick={finalize}>
        Finalizar
      </Button>
    </>
  );
}
