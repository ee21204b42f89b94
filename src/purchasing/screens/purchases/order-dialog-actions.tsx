/*
 * Renders the actions of an open purchase order: messages to the supplier, printing, saving,
 * receiving goods and the next step. The order's state decides which buttons exist and which can
 * be pressed, while the work itself is done by `opened` and `screen`. Choosing a message sends
 * nothing yet; it opens a dialog for the format.
 */
import { Printer, Share2 } from 'lucide-react';
import { useState } from 'react';
import { useIsPhone } from '@/app/window-width.ts';
import { ActionBar, Button, Menu, type MenuItem } from '@/ui/index.ts';
import { OrderMessageFormatDialog, type ShareAction } from './order-message-format-dialog.tsx';
import { nextStepOf, ORDER_STEPS } from './order-steps.ts';
import type { OpenPurchaseOrder } from './use-purchase-order.ts';
import type { PurchasingScreen } from './use-purchasing.ts';

interface OrderDialogActionsProps {
  opened: OpenPurchaseOrder;
  screen: PurchasingScreen;
}

/** What leaves the clinic on the left, what moves the order on to the right. */
export function OrderDialogActions({ opened, screen }: OrderDialogActionsProps) {
  // Edits steer the emphasis. While there are some, saving is the primary button and the next step
  // is disabled and secondary; once they are saved, saving is disabled and the step becomes
  // primary.
  const { order, isEdited, isEditable, isBusy } = opened;
  const isPhone = useIsPhone();
  // Doubles as the open state of the format dialog: null keeps it closed, and a value opens it for
  // that way of sharing.
  const [shareAction, setShareAction] = useState<ShareAction | null>(null);
  // Without a next step the last button is left out altogether.
  const step = nextStepOf(order);
  // Paper and message tell the stored order, not what is still being typed.
  const disabled = isBusy || isEdited;
  const messages: readonly MenuItem[] = [
    { label: 'Copiar mensagem', disabled, onSelect: () => setShareAction('copy') },
    { label: 'WhatsApp', disabled, onSelect: () => setShareAction('whatsapp') },
    { label: 'Compartilhar', disabled, onSelect: () => setShareAction('nativeShare') },
  ];
  // Described once for both layouts: the phone puts it into the menu after the messages, and the
  // wide layout takes its label for a separate button.
  const printing: MenuItem = { label: 'Imprimir / PDF', disabled, onSelect: opened.print };
  // Saving and receiving also wait while `screen.isWorking`, and receiving needs `hasReceipts`
  // besides. The close button belongs to the wide layout only; on a phone the bar has a single
  // menu in its place.
  return (
    <>
      <ActionBar aria-label="Ações do pedido de compra" role="group">
        {isPhone ? (
          <Menu label="Mensagem e impressão" items={[...messages, printing]} />
        ) : (
          <>
            <Menu
              label="Mensagem ao fornecedor"
              icon={<Share2 className="icon" />}
              caption="Mensagem"
              items={messages}
            />
            <Button
              tone="ghost"
              icon={<Printer className="icon" />}
              disabled={disabled}
              onClick={opened.print}
            >
              {printing.label}
            </Button>
            <Button tone="ghost" disabled={isBusy} onClick={opened.leave}>
              Fechar
            </Button>
          </>
        )}
        {isEditable && (
          <Button
            tone={isEdited ? 'primary' : 'secondary'}
            disabled={!isEdited || screen.isWorking}
            loading={opened.form.saving}
            onClick={opened.save}
          >
            Salvar alterações
          </Button>
        )}
        {opened.isReceivable && (
          <Button
            tone="primary"
            disabled={!opened.hasReceipts || screen.isWorking}
            loading={opened.form.saving}
            onClick={opened.receive}
          >
            Registrar recebimento
          </Button>
        )}
        {step && (
          <Button
            tone={isEdited ? 'secondary' : 'primary'}
            disabled={disabled}
            onClick={() => screen.takeStep(step, order)}
          >
            {ORDER_STEPS[step].label}
          </Button>
        )}
      </ActionBar>
      {shareAction && (
        <OrderMessageFormatDialog action={shareAction} opened={opened} onClose={() => setShareAction(null)} />
      )}
    </>
  );
}
