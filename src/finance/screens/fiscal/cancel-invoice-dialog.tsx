/*
 * Asks why a fiscal note is being cancelled and hands the note and the reason to the screen, which
 * also tracks whether that note is busy.
 */
import { useState } from 'react';
import type { NotaFiscal } from '@/finance/model/fiscal.ts';
import { DialogForm, Textarea } from '@/ui/index.ts';
import { CertificatePasswordField } from './invoice-detail.tsx';
import type { Invoices } from './use-invoices.ts';

export function CancelInvoiceDialog({ nota, screen }: { nota: NotaFiscal; screen: Invoices }) {
  // Trimming only decides whether saving is allowed: a reason of mere spaces keeps it disabled,
  // while cancel receives the text as typed.
  const [reason, setReason] = useState('');
  return (
    <DialogForm
      open
      title="Cancelar nota fiscal"
      description="Informe o motivo do cancelamento para registrar a operação."
      closeLabel="Voltar"
      saveLabel="Confirmar cancelamento"
      saveTone="danger"
      saveDisabled={reason.trim() === ''}
      saving={screen.busyId === nota.id}
      onSave={() => screen.cancel(nota, reason)}
      onClose={() => screen.setCancelling(null)}
    >
      <Textarea label="Motivo" rows={4} value={reason} onChange={({ target }) => setReason(target.value)} />
      <div className="c12">
        <CertificatePasswordField screen={screen} />
      </div>
    </DialogForm>
  );
}
