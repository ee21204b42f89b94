/*
 * Supplies a live list with the stored purchase documents as history entries, page by page or
 * singly by key, both through the same conversion.
 */
import type { RecordSource } from '@/app/live-records.ts';
import { xmlImportsKV } from '@/container/index.ts';
import { compareHistory, type PurchaseHistoryEntry, toHistoryEntry } from '../model/entry-history.ts';

/** The suppliers' invoices, without their files. */
export const PURCHASE_INVOICES: RecordSource<PurchaseHistoryEntry> = {
  table: 'xmlImports',
  async *listInPages() {
    for await (const documents of xmlImportsKV.pages()) yield documents.map(toHistoryEntry);
  },
  async getById(key) {
    const document = await xmlImportsKV.get(key, undefined);
    // A key without a document gives no entry.
    return document && toHistoryEntry(document);
  },
  isListed: () => true,
  compare: compareHistory,
};
