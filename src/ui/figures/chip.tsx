import { X } from 'lucide-react';
import type { ReactNode } from 'react';

export interface ChipProps {
  children: ReactNode;
  onRemove?: (() => void) | undefined;
  /** Says what goes: "Remover etiqueta Cólica". */
  removeLabel?: string | undefined;
}

/** One of several things chosen: a tag, a linked animal. */
export function Chip({ children, onRemove, removeLabel = 'Remover' }: ChipProps) {
  return (
    <span className="erp-chip">
      {children}
      {onRemove && (
        <button type="button" aria-label={removeLabel} title={removeLabel} onClick={() => onRemove()}>
          <X className="icon" aria-hidden="true" />
        </button>
      )}
    </span>
  );
}
