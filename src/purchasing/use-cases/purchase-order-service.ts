/*
 * Moves a purchase order through its life, from a suggested order built out of replenishment
 * recommendations to closing or cancellation, and records every step. Steps on an existing order
 * share one path: check the right, open a transaction, read the stored order, and let the step's
 * callback judge it. The callback refuses, answers null when there is nothing to do, or returns
 * the next order with its event. Creation has no stored order to read, so it builds one and joins
 * at the write. That write recalculates totals, extends the order's own trail and captures one
 * audit event, all inside the transaction.
 */
import type { AuditWriter } from '@/audit/model/event.ts';
import type { PermissionCode } from '@/identity/model/permission-catalog.ts';
import { can } from '@/identity/model/permission-checks.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import { createId } from '@/lib/ids.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { isOneOf, type PlainObject } from '@/lib/values.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import {
  createEmptyPurchaseOrder,
  type PurchaseOrder,
  type PurchaseOrderAuditEntry,
  type ReplenishmentSnapshot,
} from '../model/order.ts';
import {
  applyPurchaseOrderEdits,
  buildPurchaseOrderItem,
  describeOpenOrderChange,
  type PurchaseOrderEdits,
} from '../model/order-edits.ts';
import { buildPurchaseOrderNumber } from '../model/order-number.ts';
import { normalizeRecommendationSnapshot } from '../model/order-reader.ts';
import { isPurchaseOrderEditable } from '../model/order-status.ts';
import { PROPOSED_NOTES } from '../model/order-texts.ts';
import {
  applyPurchaseReceipts,
  type PurchaseReceipt,
  recalculatePurchaseOrderTotals,
} from '../model/order-totals.ts';
import { purchaseActor } from './purchase-trail.ts';

/**
 * Adds what an order line needs beyond the snapshot, which itself supplies the product, the
 * suggested quantity and the reason.
 */
interface OrderedRecommendation extends ReplenishmentSnapshot {
  productCode: string;
  supplierItemCode?: string;
  unit: string;
  unitCost: number;
}

export interface CreatePurchaseOrderInput {
  recommendations: readonly OrderedRecommendation[];
  supplierId: string;
  supplierName: string;
  supplierDocumentDigits?: string;
  expectedDeliveryDate?: string;
  paymentTermDays?: number;
  notes?: string;
  user: ActingUser;
}

export interface PurchaseOrderInput {
  orderId: string;
  user: ActingUser;
}

/**
 * What a step hands over to be written. The order is the complete next state, not a patch.
 */
interface OrderStep {
  order: PurchaseOrder;
  /** "approve" */
  action: string;
  /** "approved", after which the events are named. */
  event: string;
  /**
   * Goes to the audit event only; the order's own trail does not carry it.
   */
  payload: PlainObject;
  /** What the order's own trail says of it. */
  entries?: readonly Partial<PurchaseOrderAuditEntry>[];
}

interface PurchaseOrderDependencies {
  /**
   * Steps read through stores and write through records, both narrowed to purchase orders.
   */
  stores: Pick<Stores, 'purchaseOrders'>;
  records: Pick<RecordWriters, 'purchaseOrders'>;
  audit: AuditWriter;
  transaction: TransactionRunner;
}

/** Carries an order from its proposal to the goods. Each step is judged by the order as it is stored at that moment. */
export class PurchaseOrderService {
  private readonly deps: PurchaseOrderDependencies;

  constructor(deps: PurchaseOrderDependencies) {
    this.deps = deps;
  }

  /**
   * Everything in the input except recommendations and user lands in header and so in the order.
   * Checks and building come before the transaction, which holds only the write.
   */
  createFromRecommendations({ recommendations, user, ...header }: CreatePurchaseOrderInput) {
    return answer(async () => {
      requireRight(user, 'compras.order.create');
      if (recommendations.length === 0) {
        refuse('Selecione ao menos uma recomendação para gerar pedido.');
      }
      // One moment serves the number, the lines, createdAt and updatedAt, and through updatedAt
      // the trail and the audit event as well.
      const now = new Date().toISOString();
      const expectedDeliveryDate = header.expectedDeliveryDate ?? '';
      // Later entries win: the header replaces the empty defaults, while id, number, status and
      // source come after it and cannot be set by the input.
      const order: PurchaseOrder = {
        ...createEmptyPurchaseOrder(),
        ...presentFields(header),
        id: createId('purchase-order'),
        number: buildPurchaseOrderNumber(now),
        status: 'suggested',
        source: 'replenishment',
        internalNotes: PROPOSED_NOTES.internalNotes,
        items: recommendations.map((recommendation) =>
          buildPurchaseOrderItem(
            {
              ...presentFields({ recommendationSnapshot: normalizeRecommendationSnapshot(recommendation) }),
              productId: recommendation.productId,
              productName: recommendation.productName,
              productCode: recommendation.productCode,
              supplierItemCode: recommendation.supplierItemCode ?? '',
              unit: recommendation.unit,
              quantityOrdered: recommendation.suggestedQuantity,
              unitCost: recommendation.unitCost,
              expectedDeliveryDate,
              notes: recommendation.reason,
            },
            now,
          ),
        ),
        createdAt: now,
        updatedAt: now,
      };
      const { number, source, items } = order;
      return this.deps.transaction.run(() =>
        this.store(user, {
          order,
          action: 'create',
          event: 'created-from-replenishment',
          payload: { number, itemCount: items.length, source },
        }),
      );
    });
  }

  /**
   * Whatever remains after orderId, user and reason is treated as an edit.
   */
  updateDraft({
    orderId,
    user,
    reason,
    ...edits
  }: PurchaseOrderInput & PurchaseOrderEdits & { reason?: string }) {
    return this.change({ orderId, user }, 'compras.order.edit', (stored, now) => {
      if (!isPurchaseOrderEditable(stored)) refuse('Somente pedido rascunho ou sugerido pode ser editado.');
      const { order, changes } = applyPurchaseOrderEdits(stored, edits, now);
      // Saving a form with nothing altered ends here, so updatedAt stays as it was and no trail
      // entry or audit event appears.
      if (changes.length === 0) return null;
      // A reason of blanks trims to an empty string and gives way to the generated description.
      // The same text goes on each entry: two changed fields make two trail entries but a single
      // audit event listing both.
      const why = reason?.trim() || describeOpenOrderChange(changes);
      return {
        order,
        action: 'draft-update',
        event: 'draft-updated',
        payload: {
          number: order.number,
          changedFields: changes.map(({ field, itemId }) => ({ field, ...presentFields({ itemId }) })),
        },
        entries: changes.map((change) => ({ ...change, reason: why })),
      };
    });
  }

  approve(input: PurchaseOrderInput) {
    return this.change(input, 'compras.order.approve', (stored, now) => {
      // The status is the stored one, so a second approval finds 'approved' and is refused.
      if (!isOneOf(['draft', 'suggested'], stored.status)) {
        refuse('Somente pedido rascunho ou sugerido pode ser aprovado.');
      }
      // The payload takes the total as stored, before the write recalculates it.
      const { number, totalAmount, items } = stored;
      const approvedByUserId = purchaseActor(input.user).actorId;
      return {
        order: { ...stored, status: 'approved', approvedByUserId, approvedAt: now },
        action: 'approve',
        event: 'approved',
        payload: { number, totalAmount, itemCount: items.length },
      };
    });
  }

  /** Notes that the supplier has the order; the message itself is somebody's own. */
  send(input: PurchaseOrderInput) {
    // This step sets no time of its own; the moment of sending shows as updatedAt and in the trail
    // entry.
    return this.change(input, 'compras.order.send', (stored) => {
      if (stored.status !== 'approved') refuse('Somente pedido aprovado pode ser enviado ao fornecedor.');
      const { number, totalAmount } = stored;
      return {
        order: { ...stored, status: 'sent' },
        action: 'send',
        event: 'sent',
        payload: { number, totalAmount },
      };
    });
  }

  receive(input: PurchaseOrderInput & { receipts: readonly PurchaseReceipt[]; reason?: string }) {
    return this.change(input, 'compras.order.receive', (stored, now) => {
      // An order already 'received' still accepts receipts, until it is closed.
      if (!isOneOf(['sent', 'partially_received', 'divergent', 'received'], stored.status)) {
        refuse('Somente pedido enviado pode registrar recebimento.');
      }
      const { order, hasDivergence, changedItemIds } = applyPurchaseReceipts(stored, input.receipts, now);
      // Receipts that change no line end before the divergence checks, so neither the extra right
      // nor a reason is asked for.
      if (changedItemIds.length === 0) return null;
      const reason = input.reason?.trim() ?? '';
      // The right is checked before the reason, so a user who may not override is not first asked
      // to explain. Either refusal drops the order computed above, as nothing has been written
      // yet.
      if (hasDivergence && !can(input.user, 'compras.matching.override')) {
        refuse('Divergência de recebimento acima da tolerância exige permissão compras.matching.override.');
      }
      if (hasDivergence && !reason) {
        refuse('Informe o motivo da divergência de recebimento.', {
          errors: { receiptReason: 'Informe o motivo da divergência de recebimento.' },
        });
      }
      // Taken from the new order, so the payload tells the status after the receipt, which
      // applyPurchaseReceipts has worked out.
      const { number, status } = order;
      // Without a reason the payload holds an empty string, while the trail still gets its entry,
      // just with no reason in it.
      return {
        order,
        action: 'receive',
        event: 'received',
        payload: { number, status, hasDivergence, receivedItems: changedItemIds.length, reason },
        entries: [reason ? { reason } : {}],
      };
    });
  }

  close(input: PurchaseOrderInput) {
    return this.change(input, 'compras.order.close', (stored, now) => {
      // Orders in 'partially_received' or 'divergent' cannot be closed; they must reach 'received'
      // first.
      if (stored.status !== 'received') refuse('Somente pedido totalmente recebido pode ser fechado.');
      const { number, totalAmount } = stored;
      return {
        order: { ...stored, status: 'closed', closedAt: now },
        action: 'close',
        event: 'closed',
        payload: { number, totalAmount },
      };
    });
  }

  cancel(input: PurchaseOrderInput & { reason: string }) {
    const reason = input.reason.trim();
    return this.change(input, 'compras.order.cancel', (stored, now) => {
      // Checked inside the step, so a missing right or an unknown order is reported before a
      // missing reason.
      if (!reason) refuse('Informe o motivo do cancelamento.');
      // A partly received or divergent order can still be cancelled.
      if (isOneOf(['received', 'closed', 'cancelled'], stored.status)) {
        refuse('Pedido já finalizado não pode ser cancelado.');
      }
      const { number, items } = stored;
      // Lines already received keep that status, since their goods have arrived. With one line
      // received and two open, the result is received, cancelled, cancelled, and itemCount is
      // still 3. Every line gets the new updatedAt.
      return {
        order: {
          ...stored,
          status: 'cancelled',
          cancellationReason: reason,
          cancelledByUserId: purchaseActor(input.user).actorId,
          cancelledAt: now,
          items: items.map((item) => ({
            ...item,
            status: item.status === 'received' ? 'received' : 'cancelled',
            updatedAt: now,
          })),
        },
        action: 'cancel',
        event: 'cancelled',
        payload: { number, reason, itemCount: items.length },
        entries: [{ reason }],
      };
    });
  }

  /** Without a step nothing is written: the order is as somebody wants it. */
  private change(
    { orderId, user }: PurchaseOrderInput,
    permission: PermissionCode,
    take: (stored: PurchaseOrder, now: string) => OrderStep | null,
  ) {
    // The right is checked before the transaction opens, so a user without it causes no read.
    return answer(async () => {
      requireRight(user, permission);
      // Reading, judging and writing share this transaction. A status read outside it could be out
      // of date by the time the step is written.
      return this.deps.transaction.run(async () => {
        const stored = await this.deps.stores.purchaseOrders.getById(orderId);
        if (!stored) return refuse('Pedido de compra não encontrado.');
        // The time is derived from the stored order and given to the step, then set as updatedAt
        // below. Stamps such as approvedAt or closedAt therefore equal updatedAt, and a step need
        // not set updatedAt itself.
        const now = timeOfEdit(stored);
        const step = take(stored, now);
        return step
          ? this.store(user, { ...step, order: { ...step.order, updatedAt: now } })
          : { order: stored };
      });
    });
  }

  /**
   * Both callers run this inside a transaction. It returns the order as the record writer answers
   * it, not the one passed in.
   */
  private async store(
    user: ActingUser,
    { order: changed, action, event, payload, entries = [{}] }: OrderStep,
  ): Promise<{ order: PurchaseOrder }> {
    const { records, audit } = this.deps;
    // updatedAt doubles as the time of the event, so it must be set before the order gets here.
    const { id, updatedAt: occurredAt, correlationId } = changed;
    const eventType = `purchase-order.${event}`;
    const actor = purchaseActor(user);
    // The entry is spread last, so its own fields win over the common ones. Leaving entries out
    // gives one plain trail entry, whereas an empty list would give none.
    const trail = entries.map((entry) => ({
      id: createId('po-audit'),
      eventType,
      ...actor,
      occurredAt,
      ...entry,
    }));
    // The callback takes no argument and answers with the whole order, so changed must come from a
    // read in the same transaction. Totals are recalculated here for every step. The key joins its
    // parts with colons: approving order po-1 at time T gives "purchaseOrders:po-1:approve:T".
    const order = await records.purchaseOrders.change(id, () => ({
      ...recalculatePurchaseOrderTotals(changed),
      auditTrail: [...changed.auditTrail, ...trail],
      idempotencyKey: ['purchaseOrders', id, action, occurredAt].join(':'),
    }));
    // Awaited inside the transaction, so a failed capture also fails the step instead of leaving
    // the caller with a success.
    await audit.capture({
      entityName: 'purchaseOrder',
      entityId: id,
      aggregateId: id,
      eventType,
      actor: { id: actor.actorId, login: actor.actorLogin, role: user?.role },
      occurredAt,
      origin: 'web',
      module: 'compras',
      correlationId,
      payload,
      syncStatus: 'queued',
      sensitivity: 'internal',
      retentionClass: 'regulated',
    });
    return { order };
  }
}

/**
 * Refuses by throwing, so the code after a call runs only for a user who holds the right.
 */
function requireRight(user: ActingUser, permission: PermissionCode): void {
  if (!can(user, permission)) refuse(`Permissão insuficiente: ${permission} necessária.`);
}
