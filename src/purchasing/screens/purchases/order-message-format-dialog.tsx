/*
 * Lets the user choose one of two formats for the supplier message and then runs the matching
 * document operation on the open order. The caller fixes the channel through `action`, and the
 * dialog adds the format, so one press on a choice both selects and sends. Neither the result nor
 * a failure is shown here: the operation runs inside `opened.hand`, which reports it.
 */
import { comprasUseCases } from '@/container/purchasing.ts';
import type { SupplierMessageMode } from '@/purchasing/model/supplier-message.ts';
import { ActionBar, Button, Modal } from '@/ui/index.ts';
import type { OpenPurchaseOrder } from './use-purchase-order.ts';

/**
 * `operation` names a method of `comprasUseCases.documents`. `as const` keeps it a literal type,
 * which the indexed call in `share` needs in order to be type-checked.
 */
const ACTIONS = {
  copy: { verb: 'Copiar mensagem', operation: 'copyMessage' },
  whatsapp: { verb: 'Enviar por WhatsApp', operation: 'openWhatsApp' },
  nativeShare: { verb: 'Compartilhar pedido', operation: 'nativeShare' },
} as const;
export type ShareAction = keyof typeof ACTIONS;

const FORMATS: readonly { mode: SupplierMessageMode; title: string; text: string }[] = [
  {
    mode: 'withPrices',
    title: 'com valores',
    text: 'Envia comprador, pedido, fornecedor, itens, quantidades, custos e total. Use quando o preço já está acordado ou autorizado.',
  },
  {
    mode: 'itemsOnly',
    title: 'somente com itens e quantidades',
    text: 'Omite custos e total. Use para cotação, conferência rápida ou quando o fornecedor ainda deve informar os valores.',
  },
];

interface OrderMessageFormatDialogProps {
  action: ShareAction;
  opened: OpenPurchaseOrder;
  onClose: () => void;
}

export function OrderMessageFormatDialog({ action, opened, onClose }: OrderMessageFormatDialogProps) {
  const { verb, operation } = ACTIONS[action];

  function share(mode: SupplierMessageMode) {
    // Asks for the close before the operation starts, so the choices needn't stay on screen, open
    // to a second press, while it runs.
    onClose();
    return opened.hand(
      () => comprasUseCases.documents[operation](opened.order, mode),
      'Falha ao preparar a mensagem do pedido.',
    );
  }

  return (
    <Modal
      open
      size="sm"
      title="Formato da mensagem do pedido"
      description="Escolha o conteúdo antes de enviar ao fornecedor. A mensagem identifica automaticamente o comprador configurado no ERP."
      onClose={onClose}
      footer={
        <ActionBar>
          <Button tone="ghost" onClick={onClose}>
            Cancelar
          </Button>
        </ActionBar>
      }
    >
      {FORMATS.map(({ mode, title, text }) => (
        <button key={mode} type="button" className="message-format" onClick={() => share(mode)}>
          <b>
            {verb} {title}
          </b>
          <span>{text}</span>
        </button>
      ))}
    </Modal>
  );
}
