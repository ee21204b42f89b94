/*
 * Asks what to do with the part of a payment that exceeds the balance: turn it into client credit
 * or charge it as interest. The choice goes back through `onDecide`, and the caller does the
 * saving.
 */
import type { OverpaymentAction } from '@/finance/model/payment-form.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { ActionBar, Button, Modal } from '@/ui/index.ts';

interface OverpaymentDecisionDialogProps {
  /**
   * In reais, as a number; it is formatted once below for the three texts that quote it.
   */
  excess: number;
  /**
   * Blocks going back and closing, since the payment is already on its way and the dialog must
   * stay to show the outcome.
   */
  saving: boolean;
  onDecide: (action: OverpaymentAction) => void;
  onClose: () => void;
}

export function OverpaymentDecisionDialog(props: OverpaymentDecisionDialogProps) {
  const { saving, onDecide, onClose } = props;
  const excess = formatCurrencyBRL(props.excess);
  return (
    <Modal
      open
      size="sm"
      title="Pagamento acima do saldo"
      description={`O pagamento excede o saldo da cobrança em ${excess}. Escolha como tratar o excedente.`}
      onClose={() => !saving && onClose()}
      footer={
        <ActionBar>
          <Button tone="ghost" disabled={saving} onClick={onClose}>
            Voltar
          </Button>
          <Button loading={saving} onClick={() => onDecide('apply_as_interest')}>
            Cobrar como juros
          </Button>
          <Button tone="primary" loading={saving} onClick={() => onDecide('create_credit')}>
            Gerar haver
          </Button>
        </ActionBar>
      }
    >
      <p>
        <b>Gerar haver:</b> o excedente de {excess} vira crédito do cliente, para abater em cobranças futuras.
      </p>
      <p>
        <b>Cobrar como juros:</b> o excedente de {excess} é registrado como juros/multa da cobrança e o título
        é quitado, sem gerar crédito ao cliente.
      </p>
    </Modal>
  );
}
