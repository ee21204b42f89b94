/*
 * Shows and edits how the invoice is tied to a purchase order, along with the outcome of the
 * matching and the approval of a divergence. No copy of the link is held here: each field sends a
 * patch of one property to editOrderLink, which changes the document in the entry work, and the
 * new values come back as props. Of these patches, only the one with the order number makes the
 * order be fetched again.
 */
import { DecimalField } from '@/app/fields/decimal-field.tsx';
import { formatMoneyInput } from '@/lib/money-input.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import { CheckboxCard, FormSection, InlineEmptyState, Input, Textarea } from '@/ui/index.ts';
import { editOrderLink } from './order-comparison.ts';

interface OrderLinkSectionProps {
  document: PurchaseDocument;
  /**
   * When false, a notice says that only the total was compared. It appears only once there is a
   * link.
   */
  isOrderKnown: boolean;
  /**
   * Decides whether the approval checkbox is shown. The field for the reason follows the link's
   * approvedOverride instead.
   */
  mayApprove: boolean;
}

/** Whether the invoice asks for what was ordered. */
export function OrderLinkSection({ document, isOrderKnown, mayApprove }: OrderLinkSectionProps) {
  // As long as there is no link, the fields show values of the invoice itself. An invoice over
  // 1500 shows 1500 as the expected total and 0 as the tolerance. The fallback applies to missing
  // values only, so an expected total of 0 in the link stays 0.
  const { purchaseOrderLink: link, totals, supplierDocumentDigits } = document;
  return (
    <FormSection title="Matching com pedido de compra">
      <Input
        className="c3"
        label="Número do pedido"
        value={link?.purchaseOrderNumber ?? ''}
        onChange={({ target }) => editOrderLink({ purchaseOrderNumber: target.value })}
      />
      <DecimalField
        className="c3"
        label="Total esperado"
        write={formatMoneyInput}
        value={link?.expectedTotalAmount ?? totals.totalAmount}
        onChange={(expectedTotalAmount) => editOrderLink({ expectedTotalAmount })}
      />
      <DecimalField
        className="c3"
        label="Tolerância total"
        write={formatMoneyInput}
        value={link?.toleranceTotal ?? 0}
        onChange={(toleranceTotal) => editOrderLink({ toleranceTotal })}
      />
      <Input
        className="c3"
        label="Doc. fornecedor do pedido"
        inputMode="numeric"
        value={link?.supplierDocumentDigits ?? supplierDocumentDigits}
        onChange={({ target }) => editOrderLink({ supplierDocumentDigits: target.value })}
      />
      {link && (
        <div className="c12">
          <p className="muted">Status do matching: {link.status}</p>
          {!isOrderKnown && (
            <InlineEmptyState tone="warning">
              Pedido não encontrado. Só o total foi comparado.
            </InlineEmptyState>
          )}
          {link.divergenceReason && (
            <InlineEmptyState tone="warning">{link.divergenceReason}</InlineEmptyState>
          )}
        </div>
      )}
      {link && mayApprove && (
        <CheckboxCard
          className="c12"
          checked={link.approvedOverride}
          onChange={(approvedOverride) => editOrderLink({ approvedOverride })}
        >
          Aprovar divergência fora da tolerância
        </CheckboxCard>
      )}
      {link?.approvedOverride && (
        <Textarea
          className="c12"
          rows={2}
          label="Motivo da aprovação da divergência"
          value={link.overrideReason}
          onChange={({ target }) => editOrderLink({ overrideReason: target.value })}
        />
      )}
    </FormSection>
  );
}
