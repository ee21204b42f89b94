/*
 * Edits the lot, the expiry, the rotation and the inspection of one line, and shows beneath them
 * what the XML brought. Which fields appear follows from the two tracking flags of the item, and
 * `listMissingTraces` says which are still wanted. Nothing is kept here: each change goes to
 * `editItem` with the line's place, and the new value comes back with the item.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { isNonBlankText } from '@/lib/values.ts';
import type { PurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
import { listMissingTraces } from '@/purchasing/model/missing-lots.ts';
import { DateField, Input, StatusMark } from '@/ui/index.ts';
import { editItem } from './entry-work.ts';

/**
 * The keys are the codes stored in the item, the values what the user reads.
 */
const ROTATIONS = { NAO_APLICAVEL: 'Não aplicável', FIFO: 'FIFO', FEFO: 'FEFO' } as const;
/**
 * 'NOT_REQUIRED' has no label because a line in that status draws no inspection choice. So it
 * can't be picked here either.
 */
const INSPECTIONS = { PENDING: 'Inspeção pendente', APPROVED: 'Inspeção aprovada' } as const;

interface ItemTracesProps {
  item: PurchaseDocumentItem;
  place: number;
  mayLink: boolean;
  mayExcept: boolean;
}

/** The lot and its expiry, and in what order the goods are to be used. */
export function ItemTraces({ item, place, mayLink, mayExcept }: ItemTracesProps) {
  const { requiresLotTracking, requiresExpiryTracking, inspectionStatus, lineNumber, rawPayload } = item;
  // One of the two is enough. A line with neither shows a note in place of the fields, gets no
  // exception box and has its rotation locked.
  const isTraced = requiresLotTracking || requiresExpiryTracking;
  // Holds the names 'lote' and 'validade', which mark the fields and turn the notes into warnings.
  const missing = listMissingTraces(item);
  // The words tell what the XML held and what the catalogue demands, not what has been typed.
  // Whether the note is a warning comes from `missing`, so the same words can stand in either
  // form.
  const lot = `Lote: ${describe(rawPayload['rastroLotNumbers'], requiresLotTracking, 'o')}`;
  const expiry = `Validade: ${describe(rawPayload['rastroExpiryDates'], requiresExpiryTracking, 'a')}`;
  // An unreadable date withdraws the formal exception in the same edit that stores the expiry. A
  // readable one adds nothing to the edit, and the exception stays as it was.
  return (
    <div className="invoice-traces">
      {!isTraced && <span className="invoice-traces__none">Sem lote/validade obrigatórios</span>}
      {isTraced && (
        <span className="invoice-traces__fields">
          {requiresLotTracking && (
            <Input
              aria-label={`Lote do item ${lineNumber}`}
              placeholder="Lote"
              isReplaced
              inputClassName={missing.includes('lote') ? 'is-wanted' : undefined}
              value={item.lotNumber}
              onChange={({ target }) => editItem(place, { lotNumber: target.value })}
            />
          )}
          {requiresExpiryTracking && (
            <DateField
              aria-label={`Validade do item ${lineNumber}`}
              inputClassName={missing.includes('validade') ? 'is-wanted' : undefined}
              value={item.expiryDate}
              // Accepted without an expiry, the line would lose one that is there, and only can't be read.
              onChange={(expiryDate, unreadable) =>
                editItem(place, { expiryDate, ...(unreadable && { allowsMissingLotOverride: false }) })
              }
            />
          )}
        </span>
      )}
      <CodeSelect
        aria-label={`Rotação do item ${lineNumber}`}
        labels={ROTATIONS}
        value={item.rotationPolicy}
        disabled={!mayLink || !isTraced}
        onChange={(rotationPolicy) => editItem(place, { rotationPolicy })}
      />
      <span className="invoice-traces__notes">
        {missing.includes('lote') ? <StatusMark tone="warning">{lot}</StatusMark> : <p>{lot}</p>}
        {missing.includes('validade') ? <StatusMark tone="warning">{expiry}</StatusMark> : <p>{expiry}</p>}
      </span>
      {isTraced && mayExcept && (
        <label className="invoice-traces__exception">
          <input
            type="checkbox"
            checked={item.allowsMissingLotOverride}
            onChange={({ target }) => editItem(place, { allowsMissingLotOverride: target.checked })}
          />
          Exceção formal
        </label>
      )}
      {inspectionStatus !== 'NOT_REQUIRED' && (
        <CodeSelect
          className="invoice-traces__inspection"
          aria-label={`Inspeção do item ${lineNumber}`}
          selectClassName={inspectionStatus === 'PENDING' ? 'is-wanted' : undefined}
          labels={INSPECTIONS}
          value={inspectionStatus}
          onChange={(status) => editItem(place, { inspectionStatus: status })}
        />
      )}
    </div>
  );
}

/**
 * `ending` makes the Portuguese word agree: 'o' for lote, 'a' for validade.
 */
function describe(read: unknown, isRequired: boolean, ending: 'o' | 'a'): string {
  // What was read goes before what is required. `['', 'A1']` gives "Detectado no XML" even for a
  // lot nobody asks for; a list of blanks, or no list at all, falls through to "Exigido pelo
  // cadastro" or "Não exigido".
  if (Array.isArray(read) && read.some(isNonBlankText)) return `Detectad${ending} no XML`;
  return isRequired ? `Exigid${ending} pelo cadastro` : `Não exigid${ending}`;
}
