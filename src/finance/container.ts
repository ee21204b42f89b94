/*
 * Builds the use cases of finance in three groups, receivables, payables and fiscal notes, from
 * the stores and writers of the foundation and a few functions of other modules. Receivables and
 * fiscal notes each get a `ChargeLedger` of their own, which joins the stores, the record writers
 * and the transaction under which charges change. The groups differ in how changes are audited:
 * payables and fiscal notes hand an audit service to their record writers, receivables write to a
 * `FinanceTrail`.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { httpFetch } from '@/platform/http.ts';
import { PrintRecords } from '@/printing/use-cases/print-records.ts';
import * as blobStore from '@/store/blob-store.ts';
import { transactionOver, writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { SYNC_API_BASE_URL } from '@/sync/use-cases/server-api/base-address.ts';
import { getDeviceId } from '@/sync/use-cases/server-api/device-headers.ts';
import { ApplyClientCreditUseCase } from './use-cases/apply-client-credit.ts';
import { CancelChargeUseCase } from './use-cases/cancel-charge.ts';
import { CancelPayableTitleUseCase } from './use-cases/cancel-payable-title.ts';
import { CertificateService } from './use-cases/certificate-service.ts';
import { ChargeLedger } from './use-cases/charge-ledger.ts';
import { ChargeReceipts } from './use-cases/charge-receipts.ts';
import { CreateNotaFiscalDraftUseCase } from './use-cases/create-nota-fiscal-draft.ts';
import { CreatePayableTitleUseCase } from './use-cases/create-payable-title.ts';
import { FinanceTrail } from './use-cases/finance-trail.ts';
import { NfseService } from './use-cases/nfse-service.ts';
import { NotaFiscalTransmission } from './use-cases/nota-fiscal-transmission.ts';
import { ProcessAutoSettlementsUseCase } from './use-cases/process-auto-settlements.ts';
import { ReceivablesReader } from './use-cases/receivables-reader.ts';
import { ReconcileChargeStatusUseCase } from './use-cases/reconcile-charge-status.ts';
import { ReconcileDuplicateEncounterChargesUseCase } from './use-cases/reconcile-duplicate-charges.ts';
import { ReconcileDuplicateInstallmentsUseCase } from './use-cases/reconcile-duplicate-installments.ts';
import { RegisterChargePaymentUseCase } from './use-cases/register-charge-payment.ts';
import { RemoveChargePaymentUseCase } from './use-cases/remove-charge-payment.ts';
import { RepairDenormalizedClientNamesUseCase } from './use-cases/repair-client-names.ts';
import { SaveFiscalConfigUseCase } from './use-cases/save-fiscal-config.ts';
import { SettlePayableTitleUseCase } from './use-cases/settle-payable-title.ts';

/** What finance needs of the other modules. */
export interface FinanceSurroundings {
  /** Decides which of a visit's bills stands. */
  settleVisits: (ids: readonly string[]) => Promise<void>;
  /** Whether this device knows all that the others had sent; always, while there are no others. */
  hasCaughtUp: () => boolean;
  /**
   * This and `loadCompanyProfile` reach only the transmission of fiscal notes, which is given all
   * the surroundings; receivables pick out the other three.
   */
  isOnline: () => boolean;
  loadCompanyProfile: () => CompanyProfile;
  reloadCompanyProfile: () => Promise<CompanyProfile>;
}

export function buildFinanceUseCases(foundation: Foundation, surroundings: FinanceSurroundings) {
  return {
    financeiroUseCases: buildReceivablesUseCases(foundation, surroundings),
    contasPagarUseCases: buildPayablesUseCases(foundation),
    notaFiscalUseCases: buildFiscalUseCases(foundation, surroundings),
  };
}

function buildPayablesUseCases({ createRecordWriters, createAuditService }: Foundation) {
  // With the audit service inside the writers, these use cases need no trail of their own.
  const records = createRecordWriters(createAuditService());
  return {
    createPayableTitle: new CreatePayableTitleUseCase(records),
    settlePayableTitle: new SettlePayableTitleUseCase(records),
    cancelPayableTitle: new CancelPayableTitleUseCase(records),
  };
}

function buildReceivablesUseCases(foundation: Foundation, surroundings: FinanceSurroundings) {
  const { hasCaughtUp, reloadCompanyProfile, settleVisits } = surroundings;
  const { stores } = foundation;
  // They write audit events of their own.
  const records = foundation.createRecordWriters();
  // The writers above get no audit service, so a use case added here that changes records has to
  // be given this trail.
  const trail = new FinanceTrail(foundation.createAuditService());
  // Names the stores that a change to a charge may write to. Credits and batch closes are among
  // them, so that a payment and what follows from it stand or fall together.
  const transaction = writingTo('charges', 'installments', 'payments', 'clientCredits', 'batchCloses');
  // One ledger for the whole group, so that paying, cancelling, applying credit and reconciling
  // share the same stores, writers and transaction.
  const ledger = new ChargeLedger(stores, records, transaction);
  const receivables = new ReceivablesReader(ledger, stores);
  return {
    receivables,
    receipts: new ChargeReceipts({
      receivables,
      stores,
      numbers: new PrintRecords(stores, getDeviceId),
      reloadCompanyProfile,
    }),
    registerChargePayment: new RegisterChargePaymentUseCase(ledger, stores.batchCloses, trail),
    removeChargePayment: new RemoveChargePaymentUseCase(ledger, stores, trail),
    cancelCharge: new CancelChargeUseCase(ledger, trail),
    applyClientCredit: new ApplyClientCreditUseCase(ledger, stores.clientCredits, trail),
    processAutoSettlements: new ProcessAutoSettlementsUseCase({ ledger, stores, trail, hasCaughtUp }),
    repairDenormalizedClientNames: new RepairDenormalizedClientNamesUseCase(stores, records, trail),
    reconcileDuplicateEncounterCharges: new ReconcileDuplicateEncounterChargesUseCase({
      charges: stores.charges,
      ledger,
      trail,
      settleVisits,
    }),
    reconcileDuplicateInstallments: new ReconcileDuplicateInstallmentsUseCase(stores, ledger, trail),
    reconcileChargeStatus: new ReconcileChargeStatusUseCase(ledger, trail),
  };
}

function buildFiscalUseCases(foundation: Foundation, surroundings: FinanceSurroundings) {
  const { stores } = foundation;
  const records = foundation.createRecordWriters(foundation.createAuditService());
  // The second row repeats the stores of the receivables' ledger, so that a fiscal note and the
  // charge it belongs to can be written in one transaction; a store added there is needed here
  // too. `as const` keeps the names as literals, where a plain array would widen them to `string`.
  const transaction = writingTo(
    ...(['notasFiscais', 'notasFiscaisItems', 'fiscalConfigs', 'clients'] as const),
    ...(['charges', 'installments', 'payments', 'clientCredits', 'batchCloses'] as const),
  );
  // Unlike the receivables' ledger, this one has writers that carry the audit service.
  const ledger = new ChargeLedger(stores, records, transaction);
  // Transmission and certificate call the same server address through `httpFetch`. Saving the
  // configuration doesn't use the wide transaction above, but one over `fiscalConfigs` alone, as
  // it touches no charges.
  return {
    createDraft: new CreateNotaFiscalDraftUseCase({ stores, records, ledger }),
    transmission: new NotaFiscalTransmission({
      stores,
      records,
      ledger,
      nfse: new NfseService(httpFetch, SYNC_API_BASE_URL),
      ...surroundings,
    }),
    certificate: new CertificateService({
      fetch: httpFetch,
      baseUrl: SYNC_API_BASE_URL,
      files: blobStore,
      fiscalConfig: stores.fiscalConfig,
    }),
    saveFiscalConfig: new SaveFiscalConfigUseCase(stores.fiscalConfig, transactionOver('fiscalConfigs')),
  };
}
