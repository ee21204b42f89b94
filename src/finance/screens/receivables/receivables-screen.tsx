/*
 * Puts the receivables screen together from two hooks: useReceivables holds the rows and filters,
 * useChargeWork the one charge that is open and the actions on it. Table and dialogs call into the
 * second, which reports changed rows back to the first through list.show. Opening the screen also
 * starts the automatic settlements in the background. A charge can be opened by a click, by a link
 * in the address or by a payment form left behind earlier.
 */
import { RefreshCw } from 'lucide-react';
import { useEffect } from 'react';
import { useAppStateOperations } from '@/app/app-state.tsx';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useIsPhone } from '@/app/window-width.ts';
import { financeiroUseCases } from '@/container/finance.ts';
import { syncEngine } from '@/container/index.ts';
import { RECEIVABLES } from '@/finance/widgets/live-receivables.ts';
import { failureText } from '@/lib/failures.ts';
import { isLinkedToServer } from '@/platform/device-values.ts';
import { logger } from '@/platform/log.ts';
import { Button, ConfirmDialog, FootBar, Page, PageHeader, Section } from '@/ui/index.ts';
import { ChargeDetailDialog } from './charge-detail-dialog.tsx';
import { PaymentFormDialog } from './payment-form-dialog.tsx';
import { ReceiptOfferDialog } from './receipt-offer-dialog.tsx';
import { ReceivablesFilterBar } from './receivables-filter-bar.tsx';
import { ReceivablesIndicators } from './receivables-indicators.tsx';
import { ReceivablesTable } from './receivables-table.tsx';
import { useChargeLink } from './use-charge-link.ts';
import { useChargeWork } from './use-charge-work.ts';
import { useReceivables } from './use-receivables.ts';
import './receivables.css';

export function FinanceiroModuleScreen() {
  const list = useReceivables();
  // With list.show, a charge that was just changed can be put into the list without waiting for a
  // full reading.
  const work = useChargeWork(list.show);
  const isPhone = useIsPhone();
  const { charge, open } = work;
  useDueSettlements();
  useChargeLink(list, ({ chargeId, intent }) =>
    intent === 'payment' ? work.openPayment(chargeId) : work.openDetail(chargeId),
  );
  // The reader is handed over only while no charge is open, so that a restored form doesn't push
  // aside what somebody is working on. If the row is gone, nothing opens; otherwise openPayment
  // checks the charge again before it shows the typed values.
  useFormLeftBehind(
    'charge-payment',
    open ? undefined : RECEIVABLES.getById,
    (row, typed) => row && work.openPayment(row.id, typed),
  );
  // One button for two places: the header on wide windows, the foot bar on phones.
  const reload = (
    <Button icon={<RefreshCw className="icon" />} loading={list.loading} onClick={list.reload}>
      Atualizar
    </Button>
  );
  // A dialog needs both its open part and the loaded charge, which arrives a little later than the
  // click. The key on the payment form gives another charge a fresh form instead of the values
  // typed for the last one.
  return (
    <Page className="receivables">
      <PageHeader
        kicker="Financeiro"
        title="Contas a receber"
        description="Cobranças geradas a partir dos atendimentos e seus respectivos recebimentos."
        actions={!isPhone && reload}
      />
      <ReceivablesIndicators list={list} />
      <Section title="Operação financeira" description="Filtre, revise detalhes e registre pagamentos.">
        <ReceivablesFilterBar list={list} />
        <ReceivablesTable list={list} work={work} />
      </Section>
      {isPhone && <FootBar>{reload}</FootBar>}
      {charge && open?.detail && <ChargeDetailDialog detail={charge} work={work} />}
      {charge && open?.payment && (
        <PaymentFormDialog key={open.chargeId} detail={charge} typed={open.payment.typed} work={work} />
      )}
      {charge && open?.receiptOffer && <ReceiptOfferDialog detail={charge} work={work} />}
      <ConfirmDialog {...work.confirmation.dialog} />
    </Page>
  );
}

const log = logger.module('financeiro-auto-settlement');

/** Pays what has fallen due, once this device knows of the payments that others took. */
function useDueSettlements(): void {
  const { patchState } = useAppStateOperations();
  useEffect(() => {
    const settle = async () => {
      // Must be awaited before the settlements run, or a charge already paid on another device
      // could be settled here again. Without a server the settlements go ahead on local data; if
      // the sync throws, they are skipped this time.
      if (isLinkedToServer()) await syncEngine.runRemoteSyncCycle(patchState, 'financeiro');
      await financeiroUseCases.processAutoSettlements.execute();
    };
    // A failure is only logged, so the screen stays usable.
    settle().catch((error: unknown) => {
      log.warn('Falha ao processar baixas automáticas ao abrir o Financeiro.', {
        errorMessage: failureText(error),
      });
    });
  }, [patchState]);
}
