/*
 * Keeps purchase documents in the `xmlImports` table and hands them back as models. Rows stay
 * inside the class: `toPurchaseDocumentRow` makes them on the way in, `fromPurchaseDocumentRow`
 * undoes that on the way out. The two searches by number share `findBy`, which tries one index
 * after another.
 */
import type { Table } from 'dexie';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import { getDatabase } from '../database.ts';
import {
  fromPurchaseDocumentRow,
  type PurchaseDocumentRow,
  toPurchaseDocumentRow,
} from '../purchase-document-row.ts';
import { readPages } from '../row-pages.ts';
import type { IndexName } from '../tables.ts';

export interface PurchaseDocumentEntry {
  key: string;
  value: PurchaseDocument;
}

/** The suppliers' invoices, each under its document key. */
export class XmlImportsRepository {
  /**
   * Asked for at each use, so the repository can be built before there is an open database.
   */
  private get table(): Table<PurchaseDocumentRow, string> {
    return getDatabase().xmlImports;
  }

  /**
   * The fallback comes back as it was given, and only when no row has the key.
   */
  async get<Fallback = null>(key: string, fallback: Fallback): Promise<PurchaseDocument | Fallback> {
    const row = await this.table.get(key);
    return row === undefined ? fallback : fromPurchaseDocumentRow(row);
  }

  async list(): Promise<PurchaseDocumentEntry[]> {
    const rows = await this.table.toArray();
    return rows.map((row) => ({ key: row.key, value: fromPurchaseDocumentRow(row) }));
  }

  /** All of `list`, a page at a time: each holds the supplier's whole file. */
  async *pages(): AsyncGenerator<PurchaseDocument[]> {
    // Paging goes on after the last key read, and the key here is `key`, not `id`. With 120 rows
    // the pages hold 50, 50 and 20.
    for await (const rows of readPages(this.table, { rows: 50, keyOf: ({ key }) => key })) {
      yield rows.map(fromPurchaseDocumentRow);
    }
  }

  async listBySupplierDocument(digits: string): Promise<PurchaseDocument[]> {
    // Either field may hold the digits. A row that matches in both comes back once.
    const rows = await this.table
      .where('supplierDocumentDigits')
      .equals(digits)
      .or('fornecedorId')
      .equals(digits)
      .toArray();
    return rows.map(fromPurchaseDocumentRow);
  }

  async put(key: string, document: PurchaseDocument): Promise<void> {
    // Replaces the whole row if the key is already taken.
    await this.table.put(toPurchaseDocumentRow(key, document));
  }

  async remove(key: string): Promise<void> {
    await this.table.delete(key);
  }

  /** Older rows hold the two numbers under their Portuguese names alone. */
  async findByAccessKey(accessKey: string): Promise<PurchaseDocument | null> {
    return this.findBy(['accessKey', 'chaveAcesso'], accessKey);
  }

  async findByInternalDocumentNumber(number: string): Promise<PurchaseDocument | null> {
    return this.findBy(['internalDocumentNumber', 'numeroInterno'], number);
  }

  /**
   * The order of `indexes` is the order of preference: a later one is asked only if the earlier
   * ones found nothing.
   */
  private async findBy(
    indexes: readonly IndexName<'xmlImports'>[],
    text: string,
  ): Promise<PurchaseDocument | null> {
    // Blank text ends the search here, before any query.
    const value = text.trim();
    if (value === '') return null;
    for (const index of indexes) {
      // If several rows share the value, the one with the lowest primary key wins.
      const row = await this.table.where(index).equals(value).first();
      if (row) return fromPurchaseDocumentRow(row);
    }
    return null;
  }
}
