/*
 * Shows one lot whose printed number is still to be read off the packaging, with its two optional
 * dates. Edits go to the parent as partial drafts, and the number field stays marked as wanted
 * while it is blank.
 */
import type { PendingBatchDraft } from '@/purchasing/model/pending-lots.ts';
import { DateField, Input } from '@/ui/index.ts';

interface PendingLotProps {
  lot: PendingBatchDraft;
  onChange: (edit: Partial<PendingBatchDraft>) => void;
}

export function PendingLot({ lot, onChange }: PendingLotProps) {
  // A date travels with its problem text, and an empty text clears the former one. The parent
  // merges edits only at the top level, so unreadable is spread here; otherwise an edit of one
  // date would wipe the problem of the other.
  const date = (name: 'manufacturingDate' | 'expiryDate') => ({
    value: lot[name],
    onChange: (value: string, problem = '') =>
      onChange({ [name]: value, unreadable: { ...lot.unreadable, [name]: problem } }),
  });
  return (
    <div className="pending-lot">
      <div>
        <b>{lot.productName}</b>
        <p>
          Item XML {lot.itemLineNumber} · Lote sintético: <code>{lot.syntheticBatchNumber}</code>
        </p>
      </div>
      <Input
        label="Lote físico (impresso no frasco)"
        placeholder="Ex.: 010/26"
        inputClassName={lot.userProvidedBatchNumber.trim() ? undefined : 'is-wanted'}
        value={lot.userProvidedBatchNumber}
        onChange={({ target }) => onChange({ userProvidedBatchNumber: target.value })}
      />
      <DateField label="Fabricação (opcional)" {...date('manufacturingDate')} />
      <DateField label="Validade (opcional)" {...date('expiryDate')} />
    </div>
  );
}
