import type { ReactNode } from 'react';
import { Button } from '../buttons/button.tsx';
import { FormGrid } from '../layout/containers.tsx';

export interface NumberedFieldsProps {
  /** What one entry is called: "Medicamento". */
  name: string;
  /** From 1. */
  number: number;
  /** Absent while the form is only read. */
  onRemove?: (() => void) | undefined;
  children: ReactNode;
}

/** The fields of one entry in a form that has several; each can be taken out again. */
export function NumberedFields({ name, number, onRemove, children }: NumberedFieldsProps) {
  return (
    <fieldset className="erp-numbered-fields" aria-label={`${name} ${number}`}>
      <div className="erp-numbered-fields__head">
        {number}
        {onRemove && (
          <Button
            size="sm"
            tone="ghost"
            aria-label={`Remover ${name.toLowerCase()} ${number}`}
            onClick={onRemove}
          >
            Remover
          </Button>
        )}
      </div>
      <FormGrid>{children}</FormGrid>
    </fieldset>
  );
}
