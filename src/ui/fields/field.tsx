import type { ReactNode } from 'react';
import { joinClassNames } from '../class-names.ts';
import { ToneMark } from '../tones.tsx';

/** In letters; a longer one would be cut in half the width of a phone. */
const SHORT_LABEL = 24;

export interface FieldProps {
  label?: ReactNode;
  helper?: ReactNode;
  error?: ReactNode;
  /** The control's id. Without one the label wraps the control instead. */
  htmlFor?: string | undefined;
  required?: boolean | undefined;
  className?: string | undefined;
  errorId?: string | undefined;
  helperId?: string | undefined;
  children: ReactNode;
}

export function Field(props: FieldProps) {
  const { label, helper, error, htmlFor, required, className, errorId, helperId, children } = props;
  const isLong = typeof label === 'string' && label.length > SHORT_LABEL;
  const caption = label && (
    <span className="erp-field__label">
      {label}
      {required && <em> *</em>}
    </span>
  );
  return (
    <div className={joinClassNames('erp-field', isLong && 'has-long-label', className)}>
      {htmlFor ? (
        <>
          {caption && <label htmlFor={htmlFor}>{caption}</label>}
          {children}
        </>
      ) : (
        // biome-ignore lint/a11y/noLabelWithoutControl: the control is among the children
        <label>
          {caption}
          {children}
        </label>
      )}
      {error ? (
        <span id={errorId} className="erp-field__error tone-danger" role="alert">
          <ToneMark tone="danger" />
          {error}
        </span>
      ) : (
        helper && (
          <span id={helperId} className="erp-field__helper">
            {helper}
          </span>
        )
      )}
    </div>
  );
}
