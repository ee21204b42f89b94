/*
 * Guides the user through correcting the history of a product in four steps: list, choice of
 * target, confirmation and result. The current step and the choices live in one `correction`
 * object, which both the step bodies and the footer buttons read and change. Exactly one body is
 * shown for each step, with the buttons that fit it.
 */
import { ActionBar, Button, Modal } from '@/ui/index.ts';
import type { CatalogScreenState } from '../use-catalog-state.ts';
import { ConfirmStep } from './confirm-step.tsx';
import { ResultStep } from './result-step.tsx';
import { ScanStep } from './scan-step.tsx';
import { TargetStep } from './target-step.tsx';
import { type HistoryCorrectionState, useHistoryCorrection } from './use-history-correction.ts';

interface HistoryCorrectionDialogProps {
  screen: CatalogScreenState;
  onClose: () => void;
}

export function HistoryCorrectionDialog({ screen, onClose }: HistoryCorrectionDialogProps) {
  const products = screen.listed.map(({ product }) => product);
  // Called here, above the steps, so the choices outlast the step components: going back from the
  // confirmation doesn't discard the target or the reason.
  const correction = useHistoryCorrection(products, screen.user);
  const { step } = correction;
  return (
    <Modal
      open
      size="xl"
      title="Corrigir histórico de produto reidentificado"
      description="Reaponta vendas antigas de um produto cuja identidade foi alterada no cadastro. Operação auditada e segura contra duplicação."
      closeOnOutsideClick={false}
      onClose={onClose}
      footer={<StepActions correction={correction} onClose={onClose} />}
    >
      <div className="history-correction">
        {step === 'list' && <ScanStep correction={correction} />}
        {step === 'choose-target' && <TargetStep correction={correction} />}
        {step === 'confirm' && <ConfirmStep correction={correction} />}
        {step === 'result' && <ResultStep correction={correction} />}
      </div>
    </Modal>
  );
}

/**
 * Guards the way forward: a target is needed to reach the confirmation, and a reason to apply it.
 * A reason of spaces only trims to nothing and keeps the button disabled. The list step has no
 * forward button here, and the result step offers no way back. While the correction is being
 * applied, going back is disabled.
 */
function StepActions({ correction, onClose }: { correction: HistoryCorrectionState; onClose: () => void }) {
  const { step, setStep, target, choice, isApplying, apply } = correction;
  return (
    <ActionBar>
      {step === 'list' && (
        <Button tone="ghost" onClick={onClose}>
          Fechar
        </Button>
      )}
      {step === 'choose-target' && (
        <>
          <Button tone="ghost" onClick={() => setStep('list')}>
            Voltar
          </Button>
          <Button tone="primary" disabled={!target} onClick={() => setStep('confirm')}>
            Próximo
          </Button>
        </>
      )}
      {step === 'confirm' && (
        <>
          <Button tone="ghost" disabled={isApplying} onClick={() => setStep('choose-target')}>
            Voltar
          </Button>
          <Button key="apply" tone="danger" disabled={!choice.reason.trim()} onClick={apply}>
            {isApplying ? 'Aplicando...' : 'Aplicar correção'}
          </Button>
        </>
      )}
      {step === 'result' && (
        <Button tone="primary" onClick={onClose}>
          Concluir
        </Button>
      )}
    </ActionBar>
  );
}
