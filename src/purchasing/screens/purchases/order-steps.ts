import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import type { PurchaseOrderItemStatus, PurchaseOrderStatus } from '@/purchasing/model/order-status.ts';
import type { StatusTone } from '@/ui/index.ts';

/** The steps that need nothing but a click. */
export type OrderStep = 'approve' | 'send' | 'close';

interface StepTexts {
  label: string;
  /** Says for what the password is asked. */
  passwordFor?: string;
  done: string;
  failed: string;
}

export const ORDER_STEPS: Readonly<Record<OrderStep, StepTexts>> = {
  approve: {
    label: 'Aprovar',
    passwordFor: 'aprovar pedido de compra',
    done: 'aprovado',
    failed: 'Falha ao aprovar pedido.',
  },
  send: {
    label: 'Enviar',
    // Said to be sent, goods would be waited for of which no supplier has heard.
    done: 'marcado como enviado: a mensagem ao fornecedor vai à parte',
    failed: 'Falha ao enviar pedido.',
  },
  close: { label: 'Fechar pedido', done: 'fechado', failed: 'Falha ao fechar pedido.' },
};

const NEXT_STEPS: Partial<Record<PurchaseOrderStatus, OrderStep>> = {
  draft: 'approve',
  suggested: 'approve',
  approved: 'send',
  received: 'close',
};

/** None while goods are awaited, and none after the end. */
export function nextStepOf({ status }: PurchaseOrder): OrderStep | undefined {
  return NEXT_STEPS[status];
}

export const PURCHASE_ORDER_STATUS_TONES: Readonly<Record<PurchaseOrderStatus, StatusTone>> = {
  draft: 'neutral',
  suggested: 'info',
  approved: 'success',
  sent: 'info',
  partially_received: 'warning',
  received: 'success',
  divergent: 'danger',
  cancelled: 'danger',
  closed: 'neutral',
};

/** How far the goods of one line have arrived. */
export const LINE_SITUATIONS: Readonly<
  Record<PurchaseOrderItemStatus, readonly [label: string, tone: StatusTone]>
> = {
  open: ['Pendente', 'neutral'],
  partially_received: ['Parcial', 'warning'],
  received: ['Completo', 'success'],
  divergent: ['Divergente', 'danger'],
  cancelled: ['Cancelado', 'neutral'],
};
