/*
 * Draws the sums of a visit beside its terms. Subtotal, discount and travel appear in both modes;
 * below them stand either two notes on the batch or the terms and amounts of the bill. It works
 * out no amount itself but reads totals, bill and plan from the finalizing, so it follows what is
 * typed in the terms.
 */
import {
  FINALIZE_BILLING_TYPES,
  FINALIZE_PAYMENT_TYPES,
  type FinalizePlan,
  owedOf,
} from '@/encounters/workspace/model/finalize-plan.ts';
import { MONEY_PAYMENT_METHOD_LABELS } from '@/finance/model/receivable-labels.ts';
import { formatCurrencyBRL, formatDateBR } from '@/lib/formats.ts';
import { Fact, Facts, InlineEmptyState } from '@/ui/index.ts';
import type { Finalizing } from './use-finalizing.ts';

/** What the visit comes to, and what closing it will do. */
export function FinalizeReview({ finalizing }: { finalizing: Finalizing }) {
  const { mode, form, totals, bill, plan } = finalizing;
  // The terms of payment are listed only while something is owed, as FinalizeTerms offers none
  // otherwise. What is received now and what stays open are shown in normal mode even when they
  // are zero. The plan's error is left out in batch mode, which has no use for the plan.
  return (
    <div className="closing-review">
      <p>
        Total do atendimento <b>{formatCurrencyBRL(totals.total)}</b>
      </p>
      <Facts inRows>
        <Fact label="Subtotal dos itens">{formatCurrencyBRL(totals.itemsSubtotal)}</Fact>
        {totals.discountApplied > 0 && (
          <Fact label="Desconto global">− {formatCurrencyBRL(totals.discountApplied)}</Fact>
        )}
        {totals.kmCharge > 0 && <Fact label="Deslocamento">+ {formatCurrencyBRL(totals.kmCharge)}</Fact>}
        {mode === 'batch' ? (
          <>
            <Fact label="Fluxo">Encerrar agora e faturar pelo fechamento em lote</Fact>
            <Fact label="Impacto financeiro imediato">Nenhuma cobrança individual será gerada agora</Fact>
          </>
        ) : (
          <>
            {owedOf(bill) > 0 && (
              <>
                <Fact label="Tipo de fechamento">{FINALIZE_PAYMENT_TYPES[form.paymentType]}</Fact>
                <Fact label="Forma de pagamento">{MONEY_PAYMENT_METHOD_LABELS[form.method]}</Fact>
                <Fact label="Tipo de cobrança">{FINALIZE_BILLING_TYPES[form.billingType]}</Fact>
                <Fact label="Primeiro vencimento">
                  {form.firstDueAt ? formatDateBR(form.firstDueAt) : 'Não definido'}
                </Fact>
              </>
            )}
            <Fact label="Baixa">{describeSettlement(plan)}</Fact>
            {bill.alreadyPaid > 0 && <Fact label="Já recebido">{formatCurrencyBRL(bill.alreadyPaid)}</Fact>}
            {bill.settlementDiscount > 0 && (
              <Fact label="Desconto na baixa">− {formatCurrencyBRL(bill.settlementDiscount)}</Fact>
            )}
            {bill.settlementInterest > 0 && (
              <Fact label="Juros na baixa">+ {formatCurrencyBRL(bill.settlementInterest)}</Fact>
            )}
            <Fact label="Receber agora">
              <b>{formatCurrencyBRL(plan.receivedNow)}</b>
            </Fact>
            <Fact label="Saldo em aberto">
              <b>{formatCurrencyBRL(plan.openAmount)}</b>
            </Fact>
          </>
        )}
      </Facts>
      {mode === 'normal' && plan.error && <InlineEmptyState tone="danger">{plan.error}</InlineEmptyState>}
    </div>
  );
}

/**
 * Names the settlement from two amounts. Of 100 owed, 100 received and 0 open is automatic, 40 and
 * 60 is partial, 0 and 100 is open; 0 and 0 means that there is nothing to receive.
 */
function describeSettlement({ receivedNow, openAmount }: FinalizePlan): string {
  // The comparison is exact, so a settled plan has to bring a true 0.
  if (openAmount === 0) return receivedNow > 0 ? 'Automática (recebido no ato)' : 'Nada a receber';
  return receivedNow > 0 ? 'Parcial (parte recebida no ato)' : 'Em aberto (recebimento futuro)';
}
