import { type Charge, normalizeCharge } from '@/encounters/domain/model/charge.ts';
import { CHARGE_PARTS, FIELDS_OF_PAYMENT } from '@/encounters/domain/model/charge-parts.ts';
import { deriveChargeStatus } from '@/finance/model/receivable-rules.ts';
import { fromCents, toCents } from '@/lib/money.ts';
import { pickFields } from '@/lib/values.ts';
import type { Stores } from '@/store/types.ts';
import type { OutboxWriter } from '../model/outbox.ts';
import { joinedRecords } from './joined-records.ts';
import type { SyncedEntity } from './synced-entity.ts';

export function syncedCharges(stores: Stores, outbox: OutboxWriter): SyncedEntity {
  return joinedRecords(
    {
      table: 'charges',
      store: stores.charges,
      read: normalizeCharge,
      parts: CHARGE_PARTS,
      keepsTime: true,
      complete: withCorrectedTotal,
      readShared: (charge) => charge,
    },
    { stores, outbox },
  );
}

/**
 * What is asked for is the later version's, as with the installments. But if that is a payment by somebody who didn't
 * know of a correction, its total is the one before it.
 */
function withCorrectedTotal(merged: Charge, { own, servers }: { own: Charge; servers: Charge }): Charge {
  const later = own.updatedAt > servers.updatedAt ? own : servers;
  const charge = { ...merged, ...pickFields(later, FIELDS_OF_PAYMENT) };
  // Bills of early versions have the total alone.
  const { netAmount = later.netAmount } = merged;
  if (netAmount === undefined || netAmount === later.netAmount) return charge;
  const correctionCents = toCents(netAmount) - toCents(later.netAmount ?? later.totalAmount);
  const corrected = { ...charge, totalAmount: fromCents(toCents(later.totalAmount) + correctionCents) };
  return { ...corrected, status: deriveChargeStatus(corrected) };
}
