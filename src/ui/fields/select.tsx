/*
 * Draws a native select inside `LabelledControl`, which supplies its id, classes and aria
 * attributes. The entries come in a fixed order: the placeholder, a value that the options lack,
 * the options, then the children.
 */
import type { ComponentProps } from 'react';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { LabelledControl, type LabelledControlProps } from './labelled-control.tsx';

export interface SelectOption {
  value: string;
  label: string;
  disabled?: boolean | undefined;
}

export interface SelectProps
  extends Omit<ComponentProps<'select'>, keyof LabelledControlProps>,
    LabelledControlProps {
  /**
   * For the select itself, where `className` goes to the wrapper if there is one.
   */
  selectClassName?: string | undefined;
  options?: readonly SelectOption[] | undefined;
  /** The text of a first option that stands for no choice. */
  placeholder?: string | undefined;
}

export function Select(props: SelectProps) {
  const { label, helper, error, id, className, selectClassName, required, readOnly, ...select } = props;
  const { options = [], placeholder, disabled, children, ...rest } = select;
  // Read without being taken out of `rest`, which still hands it to the select. With options "1"
  // and "2", a value of "7" gets an entry of its own; children switch this check off, as their
  // values aren't looked at.
  const { value } = rest;
  // The browser would show the first option in its place, and the form save what nobody sees.
  const isUnoffered = Boolean(value) && !children && !options.some((option) => option.value === value);
  // A select has no read-only state in HTML, so `readOnly` isn't passed on and disables it
  // instead.
  return (
    <LabelledControl
      {...{ label, helper, error, id, className, required }}
      controlClassName={selectClassName}
    >
      {(attributes) => (
        <select {...rest} {...attributes} disabled={disabled || readOnly}>
          {placeholder && <option value="">{readOnly ? MISSING_VALUE : placeholder}</option>}
          {isUnoffered && <option value={value}>{value}</option>}
          {options.map((option) => (
            <option key={option.value} value={option.value} disabled={option.disabled}>
              {option.label}
            </option>
          ))}
          {children}
        </select>
      )}
    </LabelledControl>
  );
}
