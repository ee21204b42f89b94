import Dexie from 'dexie';
import { getDatabase } from './database.ts';
import type { StoreName } from './tables.ts';

export interface TransactionRunner {
  /**
   * Runs `work` so that all its writes land, or none. Inside await nothing but the store: a timer, a fetch, a
   * digest or a file read lets the browser commit the first half and the rest fails.
   */
  readonly run: <Result>(work: () => Promise<Result>) => Promise<Result>;
}

export type TransactionOver = (...tables: readonly StoreName[]) => TransactionRunner;

/** A write to any other table undoes the whole transaction. */
export function transactionOver(...tables: readonly StoreName[]): TransactionRunner {
  return {
    async run(work) {
      const current = Dexie.currentTransaction;
      // Opening one transaction within another takes as long as the write itself.
      if (current?.mode === 'readwrite' && tables.every((table) => current.storeNames.includes(table)))
        return work();
      // A plain function that returns a promise would leave the transaction; an async one stays in it.
      return getDatabase().transaction('rw', [...tables], async () => work());
    },
  };
}

/** With the tables that every change of a record writes and reads besides its own. */
export function writingTo(...tables: readonly StoreName[]): TransactionRunner {
  return transactionOver(...tables, 'outbox', 'syncRecords', 'auditEvents');
}

export const FinanceTransaction = transactionOver(
  'payments',
  'charges',
  'installments',
  'clientCredits',
  'auditEvents',
  'outbox',
);

export const CatalogTransaction = transactionOver(
  'products',
  'encounterItems',
  'inventoryMovements',
  'auditEvents',
  'outbox',
  'syncRecords',
);

export const PurchaseOrderTransaction = transactionOver(
  'purchaseOrders',
  'auditEvents',
  'outbox',
  'syncRecords',
);

export const SupplierTransaction = transactionOver('suppliers', 'outbox', 'auditEvents');
export const ServiceRecordTransaction = transactionOver('serviceRecords', 'outbox', 'auditEvents');
export const VaccineRecordTransaction = transactionOver('vaccineRecords', 'outbox', 'auditEvents');
export const ExamTransaction = transactionOver('exams', 'auditEvents', 'outbox');
export const ClientPersistTransaction = transactionOver('clients', 'outbox', 'auditEvents');
export const PayablesTransaction = transactionOver('payableTitles', 'outbox', 'auditEvents');
export const AnimalTransaction = transactionOver('animals', 'outbox', 'auditEvents');
export const FiscalNoteTransaction = transactionOver('notasFiscais', 'outbox', 'auditEvents');

export const ClientMergeTransaction = writingTo(
  'clients',
  'animals',
  'encounters',
  'charges',
  'installments',
  'batchCloses',
  'clientCredits',
  'notasFiscais',
);

/** Knows neither vaccine records nor the audit trail: only for work that touches neither. */
export const EncounterPersistTransaction = transactionOver(
  'encounters',
  'encounterItems',
  'charges',
  'payments',
  'animals',
  'outbox',
  'syncRecords',
);

export const FiscalDraftTransaction = transactionOver(
  'notasFiscais',
  'notasFiscaisItems',
  'fiscalConfigs',
  'outbox',
  'auditEvents',
);

export const PurchaseFinalizeTransaction = transactionOver(
  'suppliers',
  'products',
  'inventoryMovements',
  'payableTitles',
  'auditEvents',
  'outbox',
  'xmlImports',
);

export const PurchaseReverseTransaction = transactionOver(
  'products',
  'inventoryMovements',
  'payableTitles',
  'auditEvents',
  'outbox',
  'xmlImports',
);
