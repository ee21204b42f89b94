/*
 * Lays out one payable title as three cards: supplier and status, amounts, and origin with payment
 * history. Each card is described by an object of labelled facts that a local Card turns into
 * rows. The actions do not change the title here; they hand it to the screen object, which handles
 * cancelling and settling.
 */
import type { ReactNode } from 'react';
import { formatDueDay } from '@/finance/model/installment-texts.ts';
import { namePayable } from '@/finance/model/payable-list.ts';
import { payableOpenBalance } from '@/finance/model/payable-settlement.ts';
import { isUnsettled, mayCancelPayable } from '@/finance/model/payable-status.ts';
import {
  PAYABLE_PAYMENT_METHODS,
  type PayableSettlement,
  type PayableTitle,
} from '@/finance/model/payable-title.ts';
import { formatCurrencyBRL, formatDateBR, joinPresent, MISSING_VALUE } from '@/lib/formats.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { Button, Fact, Facts, SurfaceCard } from '@/ui/index.ts';
import { PayableDueDate, PayableStatusBadge } from './payables-worklist.tsx';
import type { Payables } from './use-payables.ts';

/**
 * A settled title has no footer at all. An unsettled one can always be settled here, but the
 * cancel button also requires mayCancelPayable. The open balance is computed from the title by
 * payableOpenBalance, not read from a field, and the due date is judged against screen.now.
 */
export function PayableTitleDetail({ title, screen }: { title: PayableTitle; screen: Payables }) {
  // A title without a settlements list counts as having none. The full list is shown from two
  // entries on: with one, the row for the last payment is enough, and spreading false into the
  // facts adds no row.
  const { settlements = [] } = title;
  return (
    <div className="payable-detail">
      <Card
        eyebrow="Fornecedor"
        title={title.supplierName}
        description={joinPresent([namePayable(title), `Parcela ${title.installmentLabel}`], ' • ')}
        footer={
          isUnsettled(title.status) && (
            <>
              {mayCancelPayable(title) && (
                <Button onClick={() => screen.cancel(title)}>Cancelar título</Button>
              )}
              <Button tone="primary" onClick={() => screen.settle(title)}>
                Registrar baixa
              </Button>
            </>
          )
        }
        facts={{
          Status: <PayableStatusBadge {...title} />,
          Origem: title.sourceType === 'xml_nfe' ? 'Importação XML NF-e' : 'Lançamento manual',
          'Emitido em': formatDueDay(title.issuedAt),
          Vencimento: <PayableDueDate title={title} now={screen.now} />,
        }}
      />
      <Card
        eyebrow="Financeiro"
        title="Resumo financeiro"
        description="Valores consolidados do título."
        facts={{
          'Valor bruto': formatCurrencyBRL(title.grossAmount),
          'Valor líquido': formatCurrencyBRL(title.netAmount),
          'Valor pago': formatCurrencyBRL(title.paidAmount),
          Saldo: formatCurrencyBRL(payableOpenBalance(title)),
        }}
      />
      <Card
        eyebrow="Rastreabilidade"
        title="Contexto operacional"
        description="Dados de origem e observações persistidas."
        facts={{
          'Chave/origem': title.sourceKey || MISSING_VALUE,
          Observações: title.notes || 'Sem observações.',
          'Última baixa registrada': <LastPayment {...title} />,
          ...(settlements.length > 1 && {
            'Todas as baixas': settlements.map((each) => <Settlement key={each.id} {...each} />),
          }),
          'Criado em': formatDateBR(title.createdAt),
          'Atualizado em': formatDateBR(title.updatedAt),
        }}
      />
    </div>
  );
}

/**
 * Reads the last payment from fields on the title itself, so it does not depend on the settlements
 * list being present.
 */
function LastPayment({ lastPaymentAt, lastPaymentMethod, lastPaymentNotes }: PayableTitle) {
  // The date decides whether a payment exists; a method or note without a date is not shown.
  if (!lastPaymentAt) return 'Nenhuma baixa registrada.';
  return (
    <>
      {joinPresent([formatDateBR(lastPaymentAt), nameMethod(lastPaymentMethod)], ' • ')}
      {lastPaymentNotes && <span className="muted">{lastPaymentNotes}</span>}
    </>
  );
}

/**
 * The defaults replace undefined only. They give the date test and nameMethod a string to work
 * with when a settlement lacks either value.
 */
function Settlement({ amount, paidAt = '', method = '', notes }: PayableSettlement) {
  // An empty paidAt stays an empty string instead of reaching the date formatter. The amount is
  // always listed, so the line is never blank.
  const facts = [paidAt && formatDateBR(paidAt), nameMethod(method), formatCurrencyBRL(amount)];
  return (
    <p>
      {joinPresent(facts, ' • ')} {notes && <span className="muted">{notes}</span>}
    </p>
  );
}

/**
 * Turns a stored payment method into its label. A value outside the known methods is returned as
 * it is, so an unfamiliar method stays readable instead of vanishing, and null stays null.
 */
function nameMethod(method: string | null): string | null {
  return isKeyOf(PAYABLE_PAYMENT_METHODS, method) ? PAYABLE_PAYMENT_METHODS[method] : method;
}

interface CardProps {
  eyebrow: string;
  title: string;
  description: string;
  footer?: ReactNode;
  /**
   * The property name is the visible label. Names that are not whole numbers keep the order in
   * which they were written, and that is the order of the rows; a purely numeric label would move
   * to the front.
   */
  facts: Readonly<Record<string, ReactNode>>;
}

/**
 * Separates facts from the remaining props, which are passed to SurfaceCard unchanged. The label
 * can serve as the React key because an object cannot hold the same property twice.
 */
function Card({ facts, ...card }: CardProps) {
  return (
    <SurfaceCard {...card}>
      <Facts inRows>
        {Object.entries(facts).map(([label, value]) => (
          <Fact key={label} label={label}>
            {value}
          </Fact>
        ))}
      </Facts>
    </SurfaceCard>
  );
}
