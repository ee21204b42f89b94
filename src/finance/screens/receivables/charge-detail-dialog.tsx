/*
 * Shows one charge with its facts, installments, batch visits and payments, and offers the actions
 * on it. The data comes in as `detail`, while the permissions and the handlers come from `work`,
 * so the dialog changes nothing by itself. `isSettlementBlocked` decides in both components: it
 * brings up the notice, withholds reversals and credit, and disables payment and cancellation.
 */
import { useIsPhone } from '@/app/window-width.ts';
import { sumAvailableClientCredit, sumCreditsFromCharge } from '@/finance/model/client-credit-rules.ts';
import { isSettlementBlocked, nameCharge, type ReceivableDetail } from '@/finance/model/receivable-detail.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { useBatchReport } from '@/printing/widgets/use-batch-report.ts';
import { ActionBar, Badge, Button, Menu, type MenuItem, Modal } from '@/ui/index.ts';
import { BatchVisits } from './batch-visits.tsx';
import { ChargeFacts } from './charge-facts.tsx';
import { InstallmentsTable } from './installments-table.tsx';
import { PaymentHistory } from './payment-history.tsx';
import { type ChargeWork, PRINT_FAILED } from './use-charge-work.ts';

interface ChargeDetailDialogProps {
  detail: ReceivableDetail;
  work: ChargeWork;
}

export function ChargeDetailDialog({ detail, work }: ChargeDetailDialogProps) {
  const { row, charge, installments, batch, clientCredits } = detail;
  // Combined with the permission before reversals are offered: a person who may register payments
  // still cannot reverse one on a blocked charge.
  const isBlocked = isSettlementBlocked(detail);
  return (
    <Modal
      open
      size="lg"
      title={`Cobrança ${nameCharge(detail)}`}
      description={`Cliente: ${row.clientName}`}
      onClose={() => work.close('detail')}
      footer={<DetailActions detail={detail} work={work} />}
    >
      <div className="charge-detail">
        {isBlocked && (
          <p className="charge-detail__blocked">
            <Badge tone="warning">Lote/cobrança cancelado ou substituído</Badge>
            <span className="muted">
              Baixas financeiras ficam bloqueadas para preservar a trilha auditável do título válido.
            </span>
          </p>
        )}
        <ChargeFacts detail={detail} creditAmount={sumCreditsFromCharge(clientCredits, charge.id)} />
        {installments.length > 0 && <InstallmentsTable installments={installments} />}
        {batch && <BatchVisits visits={batch.visits} />}
        <PaymentHistory
          payments={detail.payments}
          canReverse={work.canRegisterPayments && !isBlocked}
          onReverse={work.askReversal}
        />
      </div>
    </Modal>
  );
}

/** On a phone only the next step has a button; the others share a menu. */
function DetailActions({ detail, work }: ChargeDetailDialogProps) {
  // The same actions are arranged in two ways, so a new one belongs in `actions`, where both
  // layouts pick it up.
  const isPhone = useIsPhone();
  const report = useBatchReport(PRINT_FAILED);
  const { row, charge, batch } = detail;
  const isBlocked = isSettlementBlocked(detail);
  const credit = sumAvailableClientCredit(detail.clientCredits);
  // All four conditions must hold: the charge is not blocked, the person may register payments,
  // something is still owed and the client has credit. With R$ 0 remaining the button is absent
  // even if credit exists.
  const takesCredit = !isBlocked && work.canRegisterPayments && row.remaining > 0 && credit > 0;
  // The entry for the batch report is null when the charge has no batch, and is filtered out
  // below. Cancelling stays listed but disabled when it is not allowed.
  const actions: readonly (MenuItem | null)[] = [
    {
      label: 'Cancelar cobrança',
      tone: 'danger',
      disabled: isBlocked || !work.canCancelCharges,
      onSelect: () => work.askCancellation(charge.id),
    },
    { label: 'Imprimir recibo', onSelect: () => work.printReceipt(detail) },
    batch && {
      label: 'Imprimir relatório do lote',
      disabled: report.isPrinting,
      // Prints by the id of the batch closing, not of the charge; `report.isPrinting` disables the
      // entry meanwhile.
      onSelect: () => report.print(batch.batchClose.id),
    },
  ];
  const others = actions.filter((action) => action !== null);
  // The label shows the whole credit and the hint what would be used, the smaller of credit and
  // balance: with R$ 80 of credit and R$ 50 remaining, the label says 80 and the hint 50. False
  // when credit cannot be taken, which React renders as nothing.
  const useCredit = takesCredit && (
    <Button
      loading={work.isApplyingCredit}
      title={`Abater ${formatCurrencyBRL(Math.min(credit, row.remaining))} do saldo usando o haver disponível do cliente (${formatCurrencyBRL(credit)}).`}
      onClick={() => work.applyCredit(charge.id)}
    >
      Usar haver ({formatCurrencyBRL(credit)})
    </Button>
  );
  // Stays visible when disabled, unlike the credit button, so the main step keeps its place.
  const pay = (
    <Button
      tone="primary"
      disabled={isBlocked || !work.canRegisterPayments}
      onClick={() => work.openPayment(charge.id)}
    >
      Registrar pagamento
    </Button>
  );
  if (isPhone) {
    return (
      <ActionBar>
        <Menu label="Mais ações da cobrança" items={others} />
        {useCredit}
        {pay}
      </ActionBar>
    );
  }
  // Entries without a tone become ghost buttons, which leaves the payment button as the primary
  // one. Labels serve as keys and so must differ from one another.
  return (
    <ActionBar className="charge-actions">
      <Button tone="ghost" onClick={() => work.close('detail')}>
        Fechar
      </Button>
      {others.map(({ label, tone, disabled, onSelect }) => (
        <Button key={label} tone={tone ?? 'ghost'} disabled={disabled} onClick={onSelect}>
          {label}
        </Button>
      ))}
      {useCredit}
      {pay}
    </ActionBar>
  );
}
