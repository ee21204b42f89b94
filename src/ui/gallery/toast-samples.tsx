/*
 * Shows toasts in two ways: a fixed set drawn in place, one per tone, and buttons that send
 * messages through the toast bus. Undoing the second kind raises the counter beside the buttons.
 */
import { useState } from 'react';
import { Button } from '../buttons/button.tsx';
import { Toast } from '../toasts/toast.tsx';
import { showToast, showUndoToast, type ToastMessage } from '../toasts/toast-bus.ts';
import { Sample } from './sample.tsx';

/**
 * The message doubles as React key, so no two may be alike. Closing and undoing do nothing here,
 * which keeps the set on display.
 */
const TOASTS: readonly ToastMessage[] = [
  { tone: 'success', message: 'Cliente excluído.', onUndo: () => {} },
  { tone: 'info', message: 'Sincronização retomada.' },
  { tone: 'warning', message: 'Pop-up bloqueado. Permita pop-ups para imprimir o atendimento.' },
  { tone: 'danger', message: 'Permissão insuficiente para salvar cliente.' },
];

export function ToastSamples() {
  // Counts undone deletions only; showing a toast leaves it unchanged.
  const [undone, setUndone] = useState(0);
  return (
    <Sample title="Avisos">
      <div className="gallery__toasts">
        {TOASTS.map((toast) => (
          <Toast key={toast.message} toast={toast} onClose={() => {}} />
        ))}
      </div>
      <div className="gallery__line" />
      <div className="gallery__line">
        <Button onClick={() => showToast('Cadastro salvo.', 'success', 0)}>Avisar</Button>
        <Button onClick={() => showUndoToast('Animal excluído.', () => setUndone(undone + 1))}>
          Excluir com desfazer
        </Button>
        <output>{undone} desfeitos</output>
      </div>
    </Sample>
  );
}
