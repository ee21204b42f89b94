/*
 * Shows the installments for editing, under a badge that compares their sum with the net amount.
 */
import { InstallmentTable } from '@/encounters/domain/widgets/installment-table.tsx';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { Badge, Section } from '@/ui/index.ts';
import type { BatchClosing } from './use-batch-closing.ts';

/** The installments of the batch, and whether they ask for what is billed. */
export function InstallmentLines({ closing }: { closing: BatchClosing }) {
  const { review, lines, changeLine } = closing;
  // The badge goes by `difference`: at 0 it confirms the net amount, while a difference of a
  // single cent already turns it red and shows the planned sum beside the gap. Edits go back
  // through `changeLine`.
  return (
    <Section
      title="Check final das parcelas"
      description="Revise os vencimentos e valores antes de abrir a confirmação bloqueante."
      actions={
        review.difference > 0 ? (
          <Badge tone="danger">
            Soma das parcelas: {formatCurrencyBRL(review.plannedAmount)} · Diferença:{' '}
            {formatCurrencyBRL(review.difference)}
          </Badge>
        ) : (
          <Badge tone="success">Parcelas fecham o valor líquido: {formatCurrencyBRL(review.netAmount)}</Badge>
        )
      }
    >
      <InstallmentTable lines={lines} onChange={changeLine} />
    </Section>
  );
}
