import type { AuditEvent } from '@/audit/model/event.ts';
import type { UpgradeTransaction } from '../upgrades/transaction.ts';

type RepairAuditEvent = Omit<AuditEvent, 'actorId' | 'actorLogin'>;

/** Tells whether the event is new: a record repaired a second time keeps the event of the first. */
export async function ensureRepairAuditEvent(
  transaction: UpgradeTransaction,
  event: RepairAuditEvent,
): Promise<boolean> {
  const auditEvents = transaction.table('auditEvents');
  if ((await auditEvents.get(event.id)) !== undefined) return false;
  await auditEvents.put({ ...event, actorId: 'system', actorLogin: 'system' });
  return true;
}
