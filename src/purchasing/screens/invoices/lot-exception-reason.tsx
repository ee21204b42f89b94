/*
 * Covers the lines accepted without a lot or expiry: a field for the reason, and a shortcut that
 * accepts all such lines at once. Both write to the same document through `editDocument`.
 */
import { isNonBlankText } from '@/lib/values.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import { listMissingTraces } from '@/purchasing/model/missing-lots.ts';
import { Textarea } from '@/ui/index.ts';
import { editDocument } from './entry-work.ts';

const HISTORICAL_LOT =
  'Lote sintético histórico — produtos não acessíveis fisicamente para identificação (NF antiga, estoque já distribuído).';

/** Asked for as soon as a line is accepted without its lot or expiry. */
export function LotExceptionReason({ document, label }: { document: PurchaseDocument; label: string }) {
  // Once no line is excepted the field goes, but the reason already written stays in the document
  // and shows again with the next exception.
  if (!document.items.some(({ allowsMissingLotOverride }) => allowsMissingLotOverride)) return null;
  return (
    <Textarea
      className="c12"
      rows={2}
      label={label}
      placeholder="Justifique a finalização com pendência de lote/validade."
      value={document.lotExpiryOverrideReason}
      onChange={({ target }) =>
        editDocument((current) => ({ ...current, lotExpiryOverrideReason: target.value }))
      }
    />
  );
}

/** For an old invoice, whose bottles nobody can look at any more. */
export function acceptMissingLots(): void {
  // Marks and reason are set in one edit, so no line is accepted without a reason beside it. Lines
  // that lack nothing keep their object, and a reason already written is trimmed and kept before
  // the standard one is used.
  editDocument((document) => ({
    ...document,
    items: document.items.map((item) =>
      listMissingTraces(item).length > 0 ? { ...item, allowsMissingLotOverride: true } : item,
    ),
    lotExpiryOverrideReason: isNonBlankText(document.lotExpiryOverrideReason)
      ? document.lotExpiryOverrideReason.trim()
      : HISTORICAL_LOT,
  }));
}
