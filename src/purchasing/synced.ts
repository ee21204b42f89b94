import { getOrCreateDeviceId } from '@/platform/device-values.ts';
import { writingTo } from '@/store/transactions.ts';
import type { Foundation, PulledRows, Settlement } from '@/store/types.ts';

/** What other devices did with the suppliers' invoices. */
export function buildInvoiceSettlement({ stores, createRecordWriters }: Foundation): Settlement {
  async function findInvoices(pulled: PulledRows): Promise<Set<string>> {
    const bills = await stores.payableTitles.getMany(pulled('payableTitles'));
    const moved = await stores.inventoryMovements.getMany(pulled('inventoryMovements'));
    const stock = await stores.products.getMany(pulled('products'));
    // A lot that two devices renamed lacks its goods twice.
    const lacking = [...stock.values()].filter(({ batches }) => batches.some(({ quantity }) => quantity < 0));
    return new Set([
      ...pulled('xmlImports'),
      ...[...bills.values()].flatMap(({ sourceKey }) => sourceKey || []),
      ...[...moved.values()]
        .filter(({ idempotencyKey }) => idempotencyKey.startsWith('purchase:'))
        .map(({ sourceId }) => sourceId),
      ...[...stock.values()].flatMap(({ batches }) =>
        // Named here while another device counted it, a lot has the cost that it had before.
        batches.flatMap(({ formerNumbers, sourceReferenceId }) => (formerNumbers ? sourceReferenceId : [])),
      ),
      ...lacking.flatMap(({ batches }) =>
        batches.flatMap(({ sourceReferenceId }) => sourceReferenceId || []),
      ),
    ]);
  }

  return async function* (pulled) {
    const keys = await findInvoices(pulled);
    if (keys.size === 0) return;
    // Most pages never need it.
    const { InvoiceSettlement } = await import('./use-cases/settle-invoices.ts');
    const settlement = new InvoiceSettlement({
      stores,
      records: createRecordWriters(),
      transaction: writingTo('products', 'inventoryMovements', 'payableTitles', 'xmlImports'),
      getDeviceId: getOrCreateDeviceId,
    });
    for (const key of keys) yield () => settlement.settle(key);
  };
}
