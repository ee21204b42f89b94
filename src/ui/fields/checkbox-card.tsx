/*
 * Makes a whole card tick its checkbox: the label wraps the input, so a click on the content
 * toggles it even without an `id`.
 */
import type { ReactNode } from 'react';
import { joinClassNames } from '../class-names.ts';

export interface CheckboxCardProps {
  id?: string | undefined;
  checked: boolean;
  /**
   * Gets the state asked for; the box keeps the old one until `checked` follows.
   */
  onChange: (checked: boolean) => void;
  disabled?: boolean | undefined;
  className?: string | undefined;
  children: ReactNode;
}

export function CheckboxCard({ id, checked, onChange, disabled, className, children }: CheckboxCardProps) {
  return (
    <label className={joinClassNames('erp-checkcard', className)}>
      <input
        type="checkbox"
        id={id}
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
      />
      <span>{children}</span>
    </label>
  );
}
