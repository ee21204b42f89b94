/*
 * Draws one toast, with its icon and colour by tone, an undo button where the message brings a way
 * to undo, and a close button. It holds only whether it has entered; when it goes is up to the
 * owner, through `onClose`.
 */
import { CircleCheck, Info, OctagonX, TriangleAlert, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { joinClassNames } from '../class-names.ts';
import { type AlertTone, toneClass } from '../tones.tsx';
import type { ToastMessage } from './toast-bus.ts';

const ICONS: Record<AlertTone, typeof Info> = {
  success: CircleCheck,
  warning: TriangleAlert,
  danger: OctagonX,
  info: Info,
};

const ENTRANCE_DELAY_MS = 16;

export function Toast({ toast, onClose }: { toast: ToastMessage; onClose: () => void }) {
  const { message, tone, onUndo, undoLabel } = toast;
  const [visible, setVisible] = useState(false);
  useEffect(() => {
    // The first render lacks `is-visible`, and the class follows in a render of its own about 16
    // ms later. The cleanup stops a toast that is gone by then from setting state.
    const entrance = setTimeout(() => setVisible(true), ENTRANCE_DELAY_MS);
    return () => clearTimeout(entrance);
  }, []);

  function undo() {
    // The undo runs first: if it throws, `onClose` isn't reached and the toast stays.
    onUndo?.();
    onClose();
  }

  const Icon = ICONS[tone] ?? Info;
  return (
    <div
      className={joinClassNames('erp-toast', toneClass(tone), visible && 'is-visible')}
      role={tone === 'danger' || tone === 'warning' ? 'alert' : 'status'}
    >
      <Icon className="icon icon--20" aria-hidden="true" />
      <span>{message}</span>
      {onUndo && (
        <button
          type="button"
          className="erp-toast__undo"
          aria-label={undoLabel ?? 'Desfazer ação'}
          onClick={undo}
        >
          {undoLabel ?? 'Desfazer'}
        </button>
      )}
      <button type="button" className="erp-toast__close" aria-label="Fechar notificação" onClick={onClose}>
        <X className="icon" aria-hidden="true" />
      </button>
    </div>
  );
}
