import { getOrCreateDeviceId } from '@/platform/device-values.ts';
import { logger } from '@/platform/log.ts';
import { writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { WrittenRows } from '@/store/written-rows.ts';

/** What other devices did with the suppliers' invoices. */
export function buildInvoiceSettlement({ stores, createRecordWriters }: Foundation) {
  const documents = new WrittenRows('xmlImports');
  const titles = new WrittenRows('payableTitles');
  const movements = new WrittenRows('inventoryMovements');
  const products = new WrittenRows('products');

  async function findInvoices(): Promise<Set<string>> {
    const bills = await stores.payableTitles.getMany(titles.take());
    const moved = await stores.inventoryMovements.getMany(movements.take());
    const stock = await stores.products.getMany(products.take());
    // A lot that two devices renamed lacks its goods twice.
    const lacking = [...stock.values()].filter(({ batches }) => batches.some(({ quantity }) => quantity < 0));
    return new Set([
      ...documents.take(),
      ...[...bills.values()].flatMap(({ sourceKey }) => sourceKey || []),
      ...[...moved.values()]
        .filter(({ idempotencyKey }) => idempotencyKey.startsWith('purchase:'))
        .map(({ sourceId }) => sourceId),
      ...lacking.flatMap(({ batches }) =>
        batches.flatMap(({ sourceReferenceId }) => sourceReferenceId || []),
      ),
    ]);
  }

  return {
    /** Call it once everything that belongs to the invoices has arrived. */
    async settleNoticed(): Promise<void> {
      try {
        const keys = await findInvoices();
        if (keys.size === 0) return;
        // Most pages never need it.
        const { InvoiceSettlement } = await import('./use-cases/settle-invoices.ts');
        const settlement = new InvoiceSettlement({
          stores,
          records: createRecordWriters(),
          transaction: writingTo('products', 'inventoryMovements', 'payableTitles', 'xmlImports'),
          getDeviceId: getOrCreateDeviceId,
        });
        for (const key of keys) await settlement.settle(key);
      } catch (error) {
        logger.module('purchases').error('Falha ao conferir notas de compra.', { error: String(error) });
      }
    },
  };
}
