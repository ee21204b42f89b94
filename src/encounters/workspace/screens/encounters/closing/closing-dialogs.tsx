/*
 * Mounts the dialogs of a closing from its state. All but the question about a missing animal
 * exist only while they are wanted, so their own component state begins anew each time; finalizing
 * also carries the mode to begin in.
 */
import { ConfirmDialog } from '@/ui/index.ts';
import { FinalizeDialog } from './finalize-dialog.tsx';
import { QuoteConversionDialog } from './quote-conversion-dialog.tsx';
import { ReturnDialog } from './return-dialog.tsx';
import type { Closing } from './use-closing.ts';

/** They outlive the buttons, which go as soon as the visit is closed. */
export function ClosingDialogs({ closing }: { closing: Closing }) {
  const { finalizing, isConverting, returnProposal } = closing;
  return (
    <>
      <ConfirmDialog {...closing.withoutAnimal.dialog} tone="primary" />
      {isConverting && <QuoteConversionDialog closing={closing} />}
      {finalizing && <FinalizeDialog closing={closing} mode={finalizing} />}
      {returnProposal && <ReturnDialog proposal={returnProposal} onClose={closing.leaveReturn} />}
    </>
  );
}
