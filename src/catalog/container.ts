/*
 * Wires the use cases for products, services and exams to the stores of one foundation. The
 * product side shares one audit service, one set of record writers and one stock ledger, so
 * saving, writing off, transferring and correcting history go through the same objects. Services
 * and exams need less: both are numbered records that differ in store, code and form.
 */
import { httpFetch } from '@/platform/http.ts';
import { deleteBlob, putBlob } from '@/store/blob-store.ts';
import { transactionOver, writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { nextExamCode, nextServiceCode } from './model/billable-codes.ts';
import { type Exam, normalizeExamRecord, type ServiceRecord } from './model/billables.ts';
import { applyExamForm, type ExamForm } from './model/exam-form.ts';
import { applyServiceForm, type ServiceForm } from './model/service-form.ts';
import { AttachProductFileUseCase } from './use-cases/attach-product-file.ts';
import { ChangeProductStatusUseCase } from './use-cases/change-product-status.ts';
import { CorrectProductHistoryUseCase } from './use-cases/correct-product-history.ts';
import { DeleteProductUseCase } from './use-cases/delete-product.ts';
import { DetectMisidentifiedProductsUseCase } from './use-cases/detect-misidentified-products.ts';
import { LiteratureSearch } from './use-cases/literature-search.ts';
import { NumberedRecords } from './use-cases/numbered-records.ts';
import { ProductCategories } from './use-cases/product-categories.ts';
import { ProductWriter } from './use-cases/product-writer.ts';
import { SaveProductUseCase } from './use-cases/save-product.ts';
import { StockLedger } from './use-cases/stock-ledger.ts';
import { StockLocations } from './use-cases/stock-locations.ts';
import { TransferStockUseCase } from './use-cases/transfer-stock.ts';
import { WriteOffStockUseCase } from './use-cases/write-off-stock.ts';

/**
 * What the catalog needs from outside the foundation: the password check goes to the deletion of
 * products, the online state to the literature search.
 */
export interface CatalogSurroundings {
  /** Whether it is the password of the person who is signed in. */
  confirmPassword: (password: string) => Promise<boolean>;
  /**
   * A function rather than a value, because these objects are built once and the connection may
   * change afterwards.
   */
  isOnline: () => boolean;
}

export function buildCatalogUseCases(
  foundation: Foundation,
  { confirmPassword, isOnline }: CatalogSurroundings,
) {
  const { stores } = foundation;
  // Must exist before the record writers, which are built around it. The product writer and the
  // correction of history get the same one for entries of their own.
  const auditService = foundation.createAuditService();
  const records = foundation.createRecordWriters(auditService);
  const ledger = new StockLedger(stores, records);
  // One scope for all that a stock change may touch: the product, its movements, and the
  // encounters with their items. The product writer and the correction of history share it;
  // categories, services and exams name narrower scopes of their own.
  const transaction = writingTo('products', 'inventoryMovements', 'encounterItems', 'encounters');
  // Saving, writing off and transferring all work through this one writer, so a change to it
  // reaches all three.
  const products = new ProductWriter({ stores, records, ledger, auditService, transaction });
  return {
    catalogUseCases: {
      saveProduct: new SaveProductUseCase(products, deleteBlob),
      attachProductFile: new AttachProductFileUseCase(putBlob),
      changeProductStatus: new ChangeProductStatusUseCase(records),
      deleteProduct: new DeleteProductUseCase({ stores, records, confirmPassword }),
      writeOffStock: new WriteOffStockUseCase(products),
      transferStock: new TransferStockUseCase(products),
      categories: new ProductCategories({ stores, records, transaction: writingTo('products', 'catalogs') }),
      stockLocations: new StockLocations(stores.stockLocations, transactionOver('stockLocations')),
      literatureSearch: new LiteratureSearch(httpFetch, isOnline),
      detectMisidentifiedProducts: new DetectMisidentifiedProductsUseCase(stores),
      correctMisidentifiedProductHistory: new CorrectProductHistoryUseCase({
        stores,
        records,
        ledger,
        auditService,
        transaction,
      }),
    },
    serviceCatalog: new NumberedRecords<ServiceRecord, ServiceForm>({
      idPrefix: 'service',
      store: stores.serviceRecords,
      records: records.serviceRecords,
      transaction: writingTo('serviceRecords'),
      // Deleted services are left out before the next code is chosen, so their codes don't count.
      // Exams hand over the whole list instead.
      nextCode: (all) => nextServiceCode(all.filter(({ deletedAt }) => !deletedAt)),
      applyForm: applyServiceForm,
    }),
    examCatalog: new NumberedRecords<Exam, ExamForm>({
      idPrefix: 'exam',
      store: stores.exams,
      records: records.exams,
      transaction: writingTo('exams'),
      nextCode: nextExamCode,
      // Rows of exams lie as other devices sent them.
      applyForm: (stored, changes, id) =>
        applyExamForm(stored && { ...stored, ...normalizeExamRecord(stored) }, changes, id),
    }),
  };
}
