/*
 * Asks for the reason before a finished invoice entry is reopened. The reason and the busy flag
 * are local to the dialog; the reopening itself is done by onReopen, whose answer decides whether
 * the dialog closes.
 */
import { useState } from 'react';
import type { PurchaseHistoryEntry } from '@/purchasing/model/entry-history.ts';
import { DialogForm, Textarea } from '@/ui/index.ts';

interface ReopenDialogProps {
  invoice: PurchaseHistoryEntry;
  /** Gives whether it was reopened. */
  onReopen: (reason: string) => Promise<boolean>;
  onClose: () => void;
}

export function ReopenDialog({ invoice, onReopen, onClose }: ReopenDialogProps) {
  // A reason made of spaces alone counts as empty and keeps the save button disabled.
  const [reason, setReason] = useState('');
  const [isReopening, setIsReopening] = useState(false);

  async function reopen() {
    setIsReopening(true);
    const isReopened = await onReopen(reason);
    setIsReopening(false);
    // On a false answer the dialog stays open with the reason still in it, so the user can try
    // again without typing it anew.
    if (isReopened) onClose();
  }

  return (
    <DialogForm
      open
      size="sm"
      title="Reabertura controlada"
      description={`Informe o motivo formal para reabrir a entrada de compras de ${invoice.supplierName}.`}
      saveLabel="Confirmar reabertura"
      saveDisabled={!reason.trim()}
      saving={isReopening}
      onSave={reopen}
      onClose={onClose}
    >
      <Textarea
        className="c12"
        label="Motivo"
        required
        placeholder="Motivo obrigatório da reabertura"
        value={reason}
        onChange={({ target }) => setReason(target.value)}
      />
    </DialogForm>
  );
}
