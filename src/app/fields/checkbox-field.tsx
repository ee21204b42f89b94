/*
 * Connects a yes-or-no field of a record form to a checkbox card.
 */
import type { ReactNode } from 'react';
import { CheckboxCard } from '@/ui/index.ts';
import type { BoundField } from '../record-form.ts';

interface CheckboxFieldProps extends BoundField<boolean> {
  className?: string;
  /** What the tick says. */
  children: ReactNode;
}

export function CheckboxField({ value, readOnly, className, onChange, children }: CheckboxFieldProps) {
  // HTML checkboxes have no read-only state, so `readOnly` is passed on as `disabled`.
  return (
    <CheckboxCard className={className} checked={value} disabled={readOnly} onChange={onChange}>
      {children}
    </CheckboxCard>
  );
}
