/*
 * Shows the audit trail of an order as a table, in the reverse of its stored order. Each entry is
 * turned into display texts first, and both the columns and the short summary draw on these, with
 * MISSING_VALUE marking what an entry does not have.
 */
import { MISSING_VALUE } from '@/lib/formats.ts';
import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import { type DescribedAuditEntry, describeAuditEntry } from '@/purchasing/model/order-trail.ts';
import { type Column, DataTable, InlineEmptyState } from '@/ui/index.ts';

const COLUMNS: readonly Column<DescribedAuditEntry>[] = [
  { id: 'time', title: 'Data/hora', width: 9, cell: ({ time }) => time },
  { id: 'event', title: 'Evento', width: 14, cell: ({ event }) => event },
  { id: 'field', title: 'Campo', width: 8, cell: ({ field }) => field },
  { id: 'before', title: 'Antes', width: 6, cell: ({ before }) => before },
  { id: 'after', title: 'Depois', width: 6, cell: ({ after }) => after },
  { id: 'actor', title: 'Usuário', width: 6, cell: ({ actor }) => actor },
  { id: 'reason', title: 'Motivo', width: 10, spare: true, cell: ({ reason }) => reason },
];

export function OrderAudit({ order }: { order: PurchaseOrder }) {
  // `reverse` works in place, but on the new array that `map` makes, so the order's own trail
  // keeps its sequence.
  return (
    <section>
      <h3>Auditoria do pedido</h3>
      <p className="erp-desc">
        Alterações em pedido aberto são registradas automaticamente na trilha de auditoria.
      </p>
      <DataTable
        label="Auditoria do pedido"
        rows={order.auditTrail.map(describeAuditEntry).reverse()}
        rowKey={({ id }) => id}
        columns={COLUMNS}
        summary={(entry) => ({ title: describeChange(entry), detail: describeOrigin(entry) })}
        empty={<InlineEmptyState>Sem eventos de auditoria registrados.</InlineEmptyState>}
      />
    </section>
  );
}

/**
 * A change of a quantity from 2 to 5 reads as event, colon, field, "2 → 5"; an entry without a
 * field is told by its event alone.
 */
function describeChange({ event, field, before, after }: DescribedAuditEntry): string {
  return field === MISSING_VALUE ? event : `${event}: ${field} ${before} → ${after}`;
}

function describeOrigin({ time, actor, reason }: DescribedAuditEntry): string {
  return [time, actor, reason].filter((told) => told !== MISSING_VALUE).join(' · ');
}
