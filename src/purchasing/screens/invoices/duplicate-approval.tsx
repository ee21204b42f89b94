/*
 * Warns that an entry matches another one and lets a permitted user declare it a separate
 * purchase, with a reason. The component holds no state of its own: ticking or typing goes through
 * `editDocument` into the kept work, and the new values return as the `check` prop.
 */
import type { ManualDuplicateCheck } from '@/purchasing/model/document.ts';
import { CheckboxCard, FormSection, InlineEmptyState, Textarea } from '@/ui/index.ts';
import { editDocument } from './entry-work.ts';

interface DuplicateApprovalProps {
  check: ManualDuplicateCheck;
  mayApprove: boolean;
}

/** The same goods can be bought twice on one day. */
export function DuplicateApproval({ check, mayApprove }: DuplicateApprovalProps) {
  const { matchedDocumentKey, approvedOverride, overrideReason } = check;
  return (
    <FormSection title="Entrada igual a outra">
      <div className="c12">
        <InlineEmptyState tone="warning">
          A entrada {matchedDocumentKey} tem o mesmo fornecedor, a mesma data e os mesmos itens.
          {!mayApprove && ' Só quem tem permissão para isso pode lançar as duas.'}
        </InlineEmptyState>
      </div>
      {mayApprove && (
        <CheckboxCard
          className="c12"
          checked={approvedOverride}
          onChange={(isApproved) => edit({ approvedOverride: isApproved })}
        >
          É outra compra: lançar as duas
        </CheckboxCard>
      )}
      {approvedOverride && (
        <Textarea
          className="c12"
          rows={2}
          label="Motivo para lançar as duas"
          value={overrideReason}
          onChange={({ target }) => edit({ overrideReason: target.value })}
        />
      )}
    </FormSection>
  );

  // Merges one changed field over the check as rendered. Unticking therefore leaves
  // `overrideReason` in place, and the text is there again when the box is ticked once more.
  // `editDocument` also renews `updatedAt`, so the invoice counts as edited.
  function edit(change: Partial<ManualDuplicateCheck>) {
    editDocument((document) => ({ ...document, manualDuplicateCheck: { ...check, ...change } }));
  }
}
