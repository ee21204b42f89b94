/*
 * Lists the amounts that follow from the terms of a batch, and below them the errors that keep it
 * from being closed. The amounts come ready from `closing.review`; here they are only formatted,
 * toned and, for earlier payments, left out when zero. Figure gives them their common shape.
 */
import type { ReactNode } from 'react';
import { SETTLEMENT_MODE_LABELS } from '@/encounters/domain/model/batch-review.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { Badge, InlineEmptyState, type StatusTone, ToneMark, toneClass } from '@/ui/index.ts';
import type { BatchClosing } from './use-batch-closing.ts';

/** What the terms add up to, and what still stands in the way. */
export function ReviewFigures({ closing }: { closing: BatchClosing }) {
  const { review, form, selection } = closing;
  // What earlier payments left behind, from before the visits were reopened. Each of the three
  // gets a figure only above zero, so a batch without such payments shows none of them.
  const { alreadyPaid, settlementDiscount, settlementInterest } = review.before;
  const isSettled = form.settlementMode === 'auto';
  // A net amount of 0 is toned as danger, unlike the other figures, which turn neutral at zero.
  // The `status` region stays in the page even without errors, so that screen readers announce
  // those that appear later. The error text serves as the key, so two errors must not share the
  // same wording.
  return (
    <>
      <dl className="batch-figures">
        <Figure label="Atendimentos" detail="Quantidade incluída nesta cobrança consolidada.">
          {selection.selectedIds.length}
        </Figure>
        <Figure label="Valor bruto" detail="Total financeiro apurado antes de desconto.">
          {formatCurrencyBRL(review.grossAmount)}
        </Figure>
        <Figure
          label="Desconto"
          detail="Motivo obrigatório quando houver abatimento."
          tone={review.discountAmount > 0 ? 'warning' : undefined}
        >
          {formatCurrencyBRL(review.discountAmount)}
        </Figure>
        <Figure
          label="Valor líquido"
          detail="Base para parcelas, cobrança e baixa automática."
          tone={review.netAmount > 0 ? 'success' : 'danger'}
          isDeciding
        >
          {formatCurrencyBRL(review.netAmount)}
        </Figure>
        {alreadyPaid > 0 && (
          <Figure label="Já recebido" detail="Pago antes de os atendimentos serem reabertos." tone="success">
            {formatCurrencyBRL(alreadyPaid)}
          </Figure>
        )}
        {settlementDiscount > 0 && (
          <Figure label="Desconto na baixa" detail="Dado em um pagamento anterior.">
            − {formatCurrencyBRL(settlementDiscount)}
          </Figure>
        )}
        {settlementInterest > 0 && (
          <Figure label="Juros na baixa" detail="Cobrados em um pagamento anterior.">
            + {formatCurrencyBRL(settlementInterest)}
          </Figure>
        )}
        <Figure label="Liquidação" detail="Aplique somente quando o recebimento ocorrer no mesmo ato.">
          <Badge size="sm" tone={isSettled ? 'success' : 'warning'}>
            {SETTLEMENT_MODE_LABELS[form.settlementMode]}
          </Badge>
        </Figure>
        <Figure
          label="Recebido agora"
          detail={`Saldo aberto: ${formatCurrencyBRL(review.openAmount)}`}
          tone={review.receivedNowAmount > 0 ? 'success' : undefined}
        >
          {formatCurrencyBRL(review.receivedNowAmount)}
        </Figure>
      </dl>
      <div role="status">
        {Object.values(review.errors).map((error) => (
          <InlineEmptyState key={error} tone="danger">
            {error}
          </InlineEmptyState>
        ))}
      </div>
    </>
  );
}

interface FigureProps {
  label: string;
  detail: string;
  /**
   * Undefined is allowed explicitly because callers pass the result of a condition, such as no
   * tone for a discount of 0.
   */
  tone?: StatusTone | undefined;
  /** The one that the rest explains. */
  isDeciding?: boolean;
  /**
   * A node and not just a text, since the settlement figure holds a badge and the earlier discount
   * and interest put a sign before their amount.
   */
  children: ReactNode;
}

/**
 * The term is followed by two descriptions, first the value and then its explanation. A `div` may
 * group them inside the `dl`, and gives the deciding figure a place for its class.
 */
function Figure({ label, detail, tone, isDeciding = false, children }: FigureProps) {
  return (
    <div className={isDeciding ? 'is-deciding' : undefined}>
      <dt className={toneClass(tone)}>
        <ToneMark tone={tone} />
        {label}
      </dt>
      <dd>{children}</dd>
      <dd className="detail">{detail}</dd>
    </div>
  );
}
